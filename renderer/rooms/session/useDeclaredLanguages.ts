import type { RemoteParticipant, Room } from 'livekit-client';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { logger } from '../../core/log';
import { encodeDataPacket, LANGUAGE_TOPIC } from '../conventions';
import { heedData, listenToRoom } from './mediaRoom';
import {
  isLanguageRequestForMe,
  type LanguagesByIdentity,
  parseLanguagePacket,
  resolveParticipantLanguages,
  type UndeclaredParticipant,
  undeclaredParticipants,
} from './spokenLanguages';
import { useLatest } from './useLatest';

export interface DeclaredLanguagesOptions {
  myIdentity?: string;
  myDisplayName?: string;
  /** The person's own; empty until it is chosen. */
  spokenLanguage: string;
  translationActive: boolean;
  participantNames: Record<string, string>;
  serverLanguages: LanguagesByIdentity;
}

interface DeclaredLanguages {
  languages: LanguagesByIdentity;
  /** Who has told no language, while that matters. */
  undeclared: UndeclaredParticipant[];
  /** Without a target everybody who has told none. */
  askFor(target?: string): void;
  /** Whoever asks for the person's own language, by name, which may be empty. */
  askedBy: string | null;
  dismissAsk(): void;
  /** Says once more to everybody which language the person speaks. */
  tellAgain(): void;
}

const NONE: LanguagesByIdentity = {};

/** Tells everybody in the room which language the person speaks, and learns what the others speak. */
export function useDeclaredLanguages(
  room: Room | null,
  people: RemoteParticipant[],
  options: DeclaredLanguagesOptions,
): DeclaredLanguages {
  const { spokenLanguage, translationActive, participantNames, serverLanguages } = options;
  const latest = useLatest(options);
  const [declared, setDeclared] = useState(NONE);
  const [askedBy, setAskedBy] = useState<string | null>(null);
  /** Attributes change inside the participants, which stay the same objects. */
  const [changes, setChanges] = useState(0);

  useEffect(() => {
    if (!room) return;
    const heardFrom = new Set<string>();
    const askers = new Set<string>();
    const receive = heedData((bytes, sender, topic) => {
      if (topic && topic !== LANGUAGE_TOPIC) return;
      const packet = parseLanguagePacket(bytes);
      if (packet?.type === 'language_declaration') {
        // Nobody speaks for somebody else, except the service.
        const identity = sender || packet.identity;
        setDeclared((before) =>
          before[identity] === packet.language
            ? before
            : { ...before, [identity]: packet.language },
        );
        if (!sender || heardFrom.has(identity)) return;
        // What was said while they came in has passed them by: only now they listen.
        heardFrom.add(identity);
        declareLanguage(room, latest.current, identity);
      } else if (packet) {
        const { myIdentity, spokenLanguage } = latest.current;
        if (!isLanguageRequestForMe(packet, myIdentity, spokenLanguage !== '')) return;
        // Whoever goes on asking would keep the question on the screen.
        if (askers.has(sender)) return;
        askers.add(sender);
        setAskedBy(room.remoteParticipants.get(sender)?.name || packet.from_name || '');
      }
    });
    const resolveAgain = () => setChanges((count) => count + 1);
    const stopListening = listenToRoom(room, {
      dataReceived: receive,
      participantDisconnected: ({ identity }) => heardFrom.delete(identity),
      participantMetadataChanged: resolveAgain,
      participantAttributesChanged: resolveAgain,
    });
    return () => {
      stopListening();
      setDeclared(NONE);
      setAskedBy(null);
    };
  }, [room, latest]);

  useEffect(() => {
    if (!room || !spokenLanguage) return;
    const declare = () => declareLanguage(room, latest.current);
    declare();
    return listenToRoom(room, { participantConnected: declare });
  }, [room, spokenLanguage, latest]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `changes` stands for what changed inside the people
  const languages = useMemo(
    () => resolveParticipantLanguages(people, declared, serverLanguages),
    [people, declared, serverLanguages, changes],
  );
  const undeclared = useMemo(
    () => (translationActive ? undeclaredParticipants(people, languages, participantNames) : []),
    [translationActive, people, languages, participantNames],
  );
  const askFor = useCallback(
    (target?: string) => {
      if (!room) return;
      send(room, { type: 'language_request', target, from_name: latest.current.myDisplayName });
    },
    [room, latest],
  );
  const dismissAsk = useCallback(() => setAskedBy(null), []);
  const tellAgain = useCallback(() => {
    if (room) declareLanguage(room, latest.current);
  }, [room, latest]);

  return { languages, undeclared, askFor, askedBy, dismissAsk, tellAgain };
}

/** To everybody, unless one person is named. */
function declareLanguage(room: Room, options: DeclaredLanguagesOptions, to?: string): void {
  const { myIdentity: identity = '', spokenLanguage: language } = options;
  if (language) send(room, { type: 'language_declaration', identity, language }, to);
}

/** Nothing is repeated: the next newcomer gets it anyway. */
function send(room: Room, packet: Record<string, unknown>, to?: string): void {
  const receivers = to === undefined ? {} : { destinationIdentities: [to] };
  room.localParticipant
    .publishData(encodeDataPacket(packet), { reliable: true, topic: LANGUAGE_TOPIC, ...receivers })
    .catch((error) => {
      logger.translation.warn('[Idiomas] No se pudo enviar el mensaje:', error);
    });
}
