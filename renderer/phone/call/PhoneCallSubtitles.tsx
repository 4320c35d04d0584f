import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { PhoneSubtitleLine } from './subtitles';

export function PhoneCallSubtitles({ lines }: { lines: PhoneSubtitleLine[] }) {
  const { t } = useTranslation();
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change brings the newest into view.
  useEffect(() => {
    box.current?.scrollTo({ top: box.current.scrollHeight });
  }, [lines]);
  return (
    <div ref={box} className="phone-call-subtitles" aria-live="polite">
      {lines.length === 0 && (
        <p className="phone-call-subtitles-empty">{t('phoneNumbers.call.subtitlesEmpty')}</p>
      )}
      {lines.map((line) => {
        const [first, second] = wordsOf(line);
        return (
          <div key={line.key} className="phone-call-line" data-who={line.who}>
            <span>{t(`phoneNumbers.call.who.${line.who}`)}</span>
            <p dir="auto">{first}</p>
            {second && <small dir="auto">{second}</small>}
          </div>
        );
      })}
    </div>
  );
}

/** First what the person understands. */
function wordsOf({ who, original, translation }: PhoneSubtitleLine) {
  const words = who === 'you' ? [original, translation] : [translation, original];
  return words.filter((text) => text !== null);
}
