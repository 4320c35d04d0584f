import { Languages } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { getLanguageByCode } from '../../core/constants';
import { Badge } from '../../core/ui';
import './TranslationCard.css';

/** In which languages the meeting will be heard. */
export function TranslationCard({ languages }: { languages: string[] }) {
  const { t } = useTranslation();
  return (
    <section className="card meeting-translation">
      <h2>
        <Languages size={18} />
        {t('meetings.details.translation')}
      </h2>
      {languages.length > 0 ? (
        <div>
          {languages.map((code) => (
            <Badge key={code} variant="translation">
              {getLanguageByCode(code).name}
            </Badge>
          ))}
        </div>
      ) : (
        <p>{t('meetings.details.noLanguages')}</p>
      )}
      <p>{t('meetings.details.translationHint')}</p>
    </section>
  );
}
