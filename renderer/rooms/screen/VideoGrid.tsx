import type { LocalParticipant, Participant, RemoteParticipant } from 'livekit-client';
import { type CSSProperties, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useLatest } from '../session/useLatest';
import { chooseVisibleTiles, type GridEntry } from './chooseVisibleTiles';
import { VideoView } from './VideoView';
import './VideoGrid.css';

export const MAX_VISIBLE_TILES = 9;

type ByIdentity<Value> = ReadonlyMap<string, Value>;

interface VideoGridProps {
  localParticipant?: LocalParticipant | null;
  remoteParticipants: readonly RemoteParticipant[];
  participantNames?: ByIdentity<string>;
  /** What each of them is in this room. */
  badges?: ByIdentity<string>;
  /** What each of them has just said. */
  subtitles?: ByIdentity<string>;
  /** In milliseconds. */
  ultimaVezQueHablo?: ByIdentity<number>;
  /** Told whose pictures are needed, at each change. */
  onVisibles?(identities: string[]): void;
  /** Who shares the screen. */
  screenShare?: Participant | null;
}

/** The people in a room; a shared screen takes their place, and they stand in a row below it. */
export function VideoGrid(props: VideoGridProps) {
  const { localParticipant, remoteParticipants, onVisibles, screenShare } = props;
  const { participantNames: names, badges, subtitles, ultimaVezQueHablo } = props;
  const { t } = useTranslation();

  const entries: GridEntry[] = remoteParticipants.map(({ identity }) => ({
    identity,
    esLocal: false,
    ultimaVez: ultimaVezQueHablo?.get(identity),
  }));
  if (localParticipant) entries.unshift({ identity: localParticipant.identity, esLocal: true });
  const before = useRef<string[]>([]);
  const { visibles, cuantosMas } = chooseVisibleTiles(entries, MAX_VISIBLE_TILES, before.current);
  const latest = useLatest(visibles);
  const key = visibles.join('\n');

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the list, which is new each time.
  useEffect(() => {
    before.current = latest.current;
    onVisibles?.(latest.current);
  }, [key, onVisibles]);

  const nameOf = ({ identity }: Participant) => names?.get(identity) || identity;
  const tiles = (
    <>
      {localParticipant && (
        <VideoView
          participant={localParticipant}
          participantName={localParticipant.name}
          isLocal
          badge={badges?.get(localParticipant.identity)}
          subtitle={subtitles?.get(localParticipant.identity)}
        />
      )}
      {remoteParticipants
        .filter(({ identity }) => visibles.includes(identity))
        .map((participant) => (
          <VideoView
            key={participant.identity}
            participant={participant}
            participantName={nameOf(participant)}
            badge={badges?.get(participant.identity)}
            subtitle={subtitles?.get(participant.identity)}
          />
        ))}
    </>
  );
  const more = cuantosMas > 0 && (
    <span className="video-grid-more">{t('call.morePeople', { count: cuantosMas })}</span>
  );

  if (screenShare) {
    const isMine = screenShare === localParticipant;
    const name = isMine ? t('chat.you') : nameOf(screenShare);
    return (
      <div className="video-grid-shared">
        <VideoView
          participant={screenShare}
          participantName={t('call.screenShare.from', { name })}
          isLocal={isMine}
          source="screen_share"
        />
        <div className="video-grid-strip">{tiles}</div>
        {more}
      </div>
    );
  }
  const [columns, rows] = gridShape(visibles.length);
  return (
    <div className="video-grid" style={{ '--columns': columns, '--rows': rows } as CSSProperties}>
      {tiles}
      {more}
    </div>
  );
}

function gridShape(tileCount: number): [columns: number, rows: number] {
  if (tileCount <= 1) return [1, 1];
  if (tileCount <= 2) return [2, 1];
  if (tileCount <= 4) return [2, 2];
  return tileCount <= 6 ? [3, 2] : [3, 3];
}
