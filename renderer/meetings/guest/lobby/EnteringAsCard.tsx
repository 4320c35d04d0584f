import { useTranslation } from 'react-i18next';
import { ALL_LANGUAGES, getLanguageByCodeFromList } from '../../../core/constants';
import { Avatar, Badge, type VoiceGender } from '../../../core/ui';

interface EnteringAsCardProps {
  name: string;
  spokenLanguage: string;
  voiceGender?: VoiceGender;
}

/** The guest, as the others will meet them. */
export function EnteringAsCard({ name, spokenLanguage, voiceGender }: EnteringAsCardProps) {
  const { t } = useTranslation();
  const language = getLanguageByCodeFromList(spokenLanguage, ALL_LANGUAGES);
  return (
    <div className="guest-entering">
      <Avatar fallback={name} />
      <div>
        <strong dir="auto">{name}</strong>
        <small>{t('guest.lobbyEnteringAs')}</small>
      </div>
      <div className="guest-entering-badges">
        {language && <Badge variant="info">{language.name}</Badge>}
        {voiceGender && (
          <Badge>{t(voiceGender === 'female' ? 'guest.voiceFemale' : 'guest.voiceMale')}</Badge>
        )}
      </div>
    </div>
  );
}
