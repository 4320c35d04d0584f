/*
 * Draws one entry of the transcript, in two memoized layers. The outer card takes what depends on
 * its place in the list, the inner one the words, so a card that moves down gets a new opacity
 * without its text being built again. Both compare their props by identity: a changed entry has to
 * arrive as a new object, since one altered in place would not be drawn again.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { isDarkColor, speakerColor } from '../../../core/colors';
import { formatTimeHMS } from '../../../core/times';
import { breakable, classNames, useTheme } from '../../../core/ui';
import { entryDisplayText, type TranscriptEntry, transcriptMarkers } from '../transcript';
import './TranscriptEntryCard.css';

/**
 * The caller rounds the position down to a fading step, so this is not the exact index in the
 * list.
 */
interface TranscriptEntryCardProps {
  entry: TranscriptEntry;
  name: string;
  /** 0 for the newest. */
  position: number;
  listenLanguage: string;
  locale: string;
}

/** One segment of what was said; the older, the fainter. */
export const TranscriptEntryCard = memo(function TranscriptEntryCard(
  props: TranscriptEntryCardProps,
) {
  const { entry, name, position, listenLanguage, locale } = props;
  return (
    <article
      {...transcriptMarkers(entry, listenLanguage)}
      className={classNames('transcript-card', position === 0 && 'transcript-card-newest')}
      style={{ opacity: opacityAt(position) }}
    >
      <Words entry={entry} name={name} locale={locale} />
    </article>
  );
});

/** Stay as they are while the card moves down. */
const Words = memo(function Words(
  props: Pick<TranscriptEntryCardProps, 'entry' | 'name' | 'locale'>,
) {
  const { entry, name, locale } = props;
  // `timestamp` has to be a valid time in milliseconds, because `toISOString` throws on an invalid
  // date. The translations are keyed by language, so there may be one for each language at most.
  const { originalText, sourceLanguage = '', translations, timestamp, isMine } = entry;
  const { t } = useTranslation();
  const { background } = useTheme().theme.colors;
  const color = speakerColor(name, { sobreFondoOscuro: isDarkColor(background) });
  const text = entryDisplayText(entry);
  return (
    <>
      <header style={{ color }}>
        <span className="transcript-card-name" dir="auto">
          {name}
        </span>
        {isMine && <span>{t('call.translationPanel.you')}</span>}
        <span className="transcript-card-language">{sourceLanguage.toUpperCase()}</span>
      </header>
      <p className="transcript-card-text" dir="auto">
        {breakable(text)}
      </p>
      {originalText && originalText !== text && (
        <p className="transcript-card-original" dir="auto">
          {breakable(originalText)}
        </p>
      )}
      {translations.map((translation) => (
        <p key={translation.language} dir="auto">
          {translation.language.toUpperCase()} · {breakable(translation.text)}
        </p>
      ))}
      <time dateTime={new Date(timestamp).toISOString()}>{formatTimeHMS(timestamp, locale)}</time>
    </>
  );
});

/**
 * The limits 3, 6 and 10 have to agree with `FADING_POSITIONS` in the panel. If the first one
 * became 4 here alone, the cards at 4 and 5 would still arrive as 3 and stay at full opacity.
 */
function opacityAt(position: number): number {
  if (position < 3) return 1;
  if (position < 6) return 0.75;
  return position < 10 ? 0.5 : 0.35;
}
