/*
 * Puts the settings of a translated room above its transcript in one side panel. The two halves
 * are kept apart because they change at a different pace: entries arrive while people speak,
 * whereas the settings are memoized and get only the props they need. The transcript receives all
 * the props, turns the entries round and gives each card a rounded position, so that a new entry
 * redraws few of the others.
 */
import { Download, Languages } from 'lucide-react';
import { memo } from 'react';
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
  /**
   * By identity. It serves both the names on the cards and the guests' part.
   */
  participantNames: ReadonlyMap<string, string>;
  myDisplayName?: string;
  onClose(): void;
  /** Saves the transcript. */
  onDownload?(): void;
  undeclared?: UndeclaredLanguageAlertProps['participants'];
  onAskLanguage?: UndeclaredLanguageAlertProps['onAsk'];
  /**
   * The guests come as `list`. The names and the allowed languages are left out, since the panel
   * fills them in from its other props.
   */
  guests?: Omit<GuestsTranslationPanelProps, 'guests' | 'allowedLanguages' | 'participantNames'> & {
    list: GuestsTranslationPanelProps['guests'];
  };
  /**
   * `allowedLanguages` travels with the settings but narrows the guests' languages, not the
   * person's own list.
   */
  settings?: TranslationSettingsProps & { allowedLanguages?: readonly string[] };
}

/** Where cards get fainter. Those between look the same: a new one above them changes nothing. */
const FADING_POSITIONS = [0, 1, 3, 6, 10];

/** Beside a room: how the person is translated, and what has been said. */
export function TranslationPanel(props: TranslationPanelProps) {
  const { subtitulos, settings, guests, undeclared, onAskLanguage, onDownload } = props;
  const { entries, participantNames } = props;
  const { t } = useTranslation();
  // Without any of these the upper half is left out altogether. Subtitles count only once their
  // state is known, as their section draws nothing before that; undeclared people count only if
  // somebody can ask them.
  const hasSettings = Boolean(
    subtitulos?.estado || settings || guests || (undeclared?.length && onAskLanguage),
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
          <Transcript {...props} />
        </>
      }
    >
      {hasSettings && (
        <Settings
          subtitulos={subtitulos}
          settings={settings}
          guests={guests}
          undeclared={undeclared}
          onAskLanguage={onAskLanguage}
          participantNames={participantNames}
        />
      )}
    </SidePanel>
  );
}

/**
 * No `entries` here: their array changes with what is said and would defeat the memo. For the same
 * reason the caller has to keep the objects it passes stable between renders.
 */
type SettingsProps = Pick<
  TranslationPanelProps,
  'subtitulos' | 'settings' | 'guests' | 'undeclared' | 'onAskLanguage' | 'participantNames'
>;

/** Stays as it is while people speak. */
const Settings = memo(function Settings(props: SettingsProps) {
  const { subtitulos, settings, guests, undeclared, onAskLanguage } = props;
  // Feeds two copies of the same panel. The upper one gets an empty guest list and keeps the
  // speakers and notices; the lower one gets the list, with the speakers and notices blanked so
  // that they don't appear twice. A new notice in that panel has to be blanked in the lower copy
  // too.
  const aboutGuests = guests && {
    ...guests,
    allowedLanguages: settings?.allowedLanguages,
    participantNames: props.participantNames,
  };
  return (
    <>
      {/* Whoever speaks untranslated right now isn't to be looked for further down. */}
      {aboutGuests && <GuestsTranslationPanel {...aboutGuests} guests={[]} />}
      {subtitulos && <SubtitlesSection {...subtitulos} />}
      {settings && <TranslationSettings {...settings} />}
      {aboutGuests && (
        <GuestsTranslationPanel
          {...aboutGuests}
          guests={aboutGuests.list}
          speakers={[]}
          turnedOff={null}
          cameBack={null}
          refused={false}
        />
      )}
      {undeclared?.length && onAskLanguage ? (
        <UndeclaredLanguageAlert participants={undeclared} onAsk={onAskLanguage} />
      ) : null}
    </>
  );
});

/**
 * A copy is reversed, as `reverse` works in place and `entries` belongs to the caller. Each index
 * is then rounded down to its fading step: 7 becomes 6, and 25 becomes 10. When a card moves from
 * 3 to 4 its position stays 3, and the memo leaves it alone.
 */
function Transcript(props: TranslationPanelProps) {
  const { entries, settings, myLanguage, myDisplayName, participantNames } = props;
  const { t, i18n } = useTranslation();
  if (entries.length === 0) {
    // Matters only while nothing has been said: entries that are already there stay in view after
    // translation is turned off. Without settings the neutral text is shown.
    const isOff = settings && !settings.translationEnabled;
    return (
      <p className="translation-panel-empty">
        {t(isOff ? 'call.translationPanel.translationOff' : 'call.translationPanel.empty')}
      </p>
    );
  }
  const guest = t('call.people.guest');
  return (
    <div className="translation-panel-transcript">
      {[...entries].reverse().map((entry, position) => (
        <TranscriptEntryCard
          key={entry.id}
          entry={entry}
          name={speakerDisplayName(entry, participantNames, myDisplayName, guest)}
          position={FADING_POSITIONS.findLast((from) => from <= position) ?? 0}
          listenLanguage={myLanguage}
          locale={i18n.language || 'es'}
        />
      ))}
    </div>
  );
}
