import { Languages, Text } from 'lucide-react';
import { breakable, classNames } from '../../core/ui';
import './VoiceTranscriptionBox.css';

export interface VoiceTranscriptionBoxProps {
  type: 'original' | 'translated';
  text: string;
  /** Its code. */
  language?: string | null;
  label: string;
}

/** What a voice note says. */
export function VoiceTranscriptionBox({ type, text, language, label }: VoiceTranscriptionBoxProps) {
  const Kind = type === 'translated' ? Languages : Text;
  return (
    <div className={classNames('voice-transcription', `voice-transcription-${type}`)}>
      <div className="voice-transcription-label">
        <Kind size={13} />
        {label}
        {language && ` (${language})`}
      </div>
      <p dir="auto" lang={language ?? undefined}>
        {breakable(text)}
      </p>
    </div>
  );
}
