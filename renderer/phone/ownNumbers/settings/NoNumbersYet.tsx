/*
 * Invites a person without numbers to get one, with three reasons and a button that leaves the
 * next step to the parent.
 */
import { Bot, Earth, Hash, Smartphone } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../../core/ui';

/**
 * The first entry of each pair is the React key and also the end of a translation key: 'yourPhone'
 * is looked up as phoneNumbers.why.yourPhone. Renaming one means renaming its text in the language
 * files.
 */
const REASONS = [
  ['theirCountry', Earth],
  ['yourPhone', Smartphone],
  ['orTheAi', Bot],
] as const;

/** Says what a number is good for. */
export function NoNumbersYet({ onGetNumber }: { onGetNumber: () => void }) {
  const { t } = useTranslation();
  return (
    <div className="no-numbers">
      <Hash size={28} />
      <h2>{t('phoneNumbers.why.title')}</h2>
      <p>{t('phoneNumbers.why.text')}</p>
      <ul>
        {REASONS.map(([reason, Icon]) => (
          <li key={reason}>
            <Icon size={18} />
            <span>{t(`phoneNumbers.why.${reason}`)}</span>
          </li>
        ))}
      </ul>
      <p>{t('phoneNumbers.why.optional')}</p>
      <Button variant="primary" onClick={onGetNumber}>
        {t('phoneNumbers.list.getOne')}
      </Button>
    </div>
  );
}
