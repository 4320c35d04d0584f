import { Download, Languages } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, SidePanel } from '../../../core/ui';
import { speakerDisplayName, type TranscriptEntry } from '../transcript';
import { GuestsTranslationPanel, type GuestsTranslationPanelProps } from './GuestsTranslationPanel';
import { SubtitlesSection, type SubtitlesSectionProps } from './SubtitlesSection';
import { TranscriptEntryCard } from './TranscriptEntryCard';
import { TranslationSettings, type TranslationSettingsProps } from './TranslationSettings';
import {
  UndeclaredLanguageAlert,
  type UndeclaredLanguageAlertProps,
} from './UndeclaredLanguageAlert';
import './TranslationPanel.css';

export interface TranslationPanelProps {
  /** In meetings only, and never for a guest. */
  subtitulos?: SubtitlesSectionProps;
  /** The oldest first. */
  entries: readonly TranscriptEntry[];
  /** In which the person listens. */
  myLanguage: string;
  participantNames?: ReadonlyMap<string, string>;
  myDisplayName?: string;
  onClose(): void;
  /** Saves the transcript. */
  onDownload?(): void;
  undeclared?: UndeclaredLanguageAlertProps['participants'];
  onAskLanguage?: UndeclaredLanguageAlertProps['onAsk'];
  guests?: Omit<GuestsTranslationPanelProps, 'guests' | 'allowedLanguages' | 'participantNames'> & {
    list: GuestsTranslationPanelProps['guests'];
  };
  settings?: TranslationSettingsProps & { allowedLanguages?: readonly string[] };
}

/** From here on all cards look the same, and none is drawn again for a new one above it. */
const FAINTEST_POSITION = 10;

const NO_NAMES: ReadonlyMap<string, string> = new Map();

/** Beside a room: how the person is translated, and what has been said. */
export function TranslationPanel(props: TranslationPanelProps) {
  const { subtitulos, settings, guests, undeclared = [], onAskLanguage, onDownload } = props;
  const { entries, participantNames = NO_NAMES } = props;
  const { t } = useTranslation();
  const transcript = <Transcript {...props} />;
  const hasSettings = Boolean(
    subtitulos?.estado || settings || guests || (undeclared.length > 0 && onAskLanguage),
  );
  return (
    <SidePanel
      icon={<Languages size={18} />}
      title={t('call.translationPanel.title')}
      subtitle={props.myLanguage.toUpperCase()}
      onClose={props.onClose}
      className="translation-panel"
      lower={
        <>
          {onDownload && entries.length > 0 && (
            <Button variant="link" onClick={onDownload}>
              <Download size={16} />
              {t('call.translationPanel.download')}
            </Button>
          )}
          {transcript}
        </>
      }
    >
      {hasSettings && (
        <>
          {subtitulos && <SubtitlesSection {...subtitulos} />}
          {settings && <TranslationSettings {...settings} />}
          {guests && (
            <GuestsTranslationPanel
              {...guests}
              guests={guests.list}
              allowedLanguages={settings?.allowedLanguages}
              participantNames={participantNames}
            />
          )}
          {undeclared.length > 0 && onAskLanguage && (
            <UndeclaredLanguageAlert participants={undeclared} onAsk={onAskLanguage} />
          )}
        </>
      )}
    </SidePanel>
  );
}

function Transcript(props: TranslationPanelProps) {
  const { entries, settings, myLanguage, myDisplayName, participantNames = NO_NAMES } = props;
  const { t, i18n } = useTranslation();
  const list = useRef<HTMLDivElement>(null);
  const count = entries.length;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the newest card, at the top, is to be seen.
  useEffect(() => {
    list.current?.parentElement?.scrollTo({ top: 0 });
  }, [count]);

  if (count === 0) {
    const isOff = settings && !settings.translationEnabled;
    return (
      <p className="translation-panel-empty">
        {t(isOff ? 'call.translationPanel.translationOff' : 'call.translationPanel.empty')}
      </p>
    );
  }
  return (
    <div ref={list} className="translation-panel-transcript">
      {entries.toReversed().map((entry, position) => (
        <TranscriptEntryCard
          key={entry.id}
          entry={entry}
          name={speakerDisplayName(entry, participantNames, myDisplayName, t('call.people.guest'))}
          position={Math.min(position, FAINTEST_POSITION)}
          listenLanguage={myLanguage}
          locale={i18n.language || 'es'}
        />
      ))}
    </div>
  );
}
