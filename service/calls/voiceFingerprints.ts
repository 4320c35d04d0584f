import { createHash } from 'node:crypto';
import type { VoiceFingerprint, VoiceFingerprints } from '../data';
import { ok, type Router, refuse, type SignedInCall, textOf } from '../http';
import { webmSeconds } from './webmSeconds';

const MAX_NAME_LENGTH = 100;

/**
 * Recordings by which a translator could tell a person's voice from others. Nobody recognises voices
 * here: the fingerprint is one of the recording, which itself is not kept.
 */
export function addVoiceFingerprintRequests(router: Router, fingerprints: VoiceFingerprints): void {
  const find = ({ user, params }: SignedInCall) =>
    fingerprints.of(user.id).find(({ id }) => id === params.id);

  router.signedIn('GET', '/api/voice-fingerprints', ({ user }) =>
    ok({ fingerprints: fingerprints.of(user.id).map(toWire) }),
  );

  router.signedIn('POST', '/api/voice-fingerprints', async ({ user, readForm }) => {
    const form = await readForm();
    const audio = form.get('audio');
    if (!(audio instanceof File) || audio.size === 0) return refuse(400, 'NO_FILE');
    const recording = Buffer.from(await audio.arrayBuffer());
    const id = fingerprints.add({
      owner_id: user.id,
      name: textOf(form.get('fingerprint_name')).slice(0, MAX_NAME_LENGTH) || 'Voice Fingerprint',
      duration_seconds: webmSeconds(recording),
      embedding: JSON.stringify([...createHash('sha256').update(recording).digest()]),
    });
    const made = fingerprints.of(user.id).find((one) => one.id === id);
    return ok({ data: made && toWire(made) });
  });

  router.signedIn('GET', '/api/voice-fingerprints/:id', (request) => {
    const found = find(request);
    if (!found) return refuse(404, 'NOT_FOUND');
    return ok({ data: { ...toWire(found), embedding: JSON.parse(found.embedding) } });
  });

  router.signedIn('DELETE', '/api/voice-fingerprints/:id', ({ user, params }) =>
    fingerprints.remove(params.id ?? '', user.id) ? ok() : refuse(404, 'NOT_FOUND'),
  );

  router.signedIn('PUT', '/api/voice-fingerprints/:id/set-default', (request) => {
    const found = find(request);
    if (!found) return refuse(404, 'NOT_FOUND');
    fingerprints.setDefault(found.id, found.owner_id);
    return ok();
  });
}

function toWire({ id, name, duration_seconds, is_default, created_at }: VoiceFingerprint) {
  return {
    id,
    fingerprint_name: name,
    duration_seconds,
    is_default: is_default === 1,
    created_at: new Date(created_at).toISOString(),
  };
}
