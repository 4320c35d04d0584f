import { beforeEach, expect, it, vi } from 'vitest';
import type { ConversationKind } from './conversations';
import { MicrophoneArbiter } from './microphoneArbiter';

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
});

/** Who only accepts a call is never refused it: the others give way. */
const asked = (kind: Exclude<ConversationKind, 'callElsewhere'>) =>
  kind === 'meeting' || MicrophoneArbiter.canBegin(kind);

it.each([
  ['a call', 'call', { call: 'refused', meeting: 'silent', inPerson: 'refused, silent' }],
  ['a meeting', 'meeting', { call: 'begins silent', meeting: '', inPerson: 'begins silent' }],
  ['two people here', 'inPerson', { call: 'refused', meeting: 'silent' }],
  [
    'a voice note',
    'voiceNote',
    { call: 'refused', meeting: 'silent, heard again', inPerson: 'refused' },
  ],
] as const)('decides who is heard when %s begins', (_name, begins, rule) => {
  for (const [runs, expected] of Object.entries(rule)) {
    const other = runs as keyof typeof rule;
    const end = MicrophoneArbiter.begin(other);
    const fallSilent = vi.fn();
    const goOn = vi.fn();
    const stop =
      other === 'call' ? () => {} : MicrophoneArbiter.onSilenced(other, fallSilent, goOn);
    const isRefused = !asked(begins);
    const beginsSilent = begins === 'meeting' && MicrophoneArbiter.isSilenced('meeting');
    MicrophoneArbiter.begin(begins)();
    const seen = [
      isRefused && 'refused',
      beginsSilent && 'begins silent',
      fallSilent.mock.calls.length > 0 && 'silent',
      goOn.mock.calls.length > 0 && 'heard again',
    ];
    expect(seen.filter(Boolean).join(', '), `while there is a ${runs}`).toBe(expected);
    stop();
    end();
  }
});

it.each(['call', 'meeting', 'inPerson'] as const)(
  'ends a voice note for a %s, and lets nothing play on',
  (kind) => {
    const silence = vi.fn();
    const removers = (['voiceNote', 'player'] as const).map((who) =>
      MicrophoneArbiter.onSilenced(who, () => silence(who)),
    );
    MicrophoneArbiter.begin(kind)();
    for (const remove of removers) remove();
    expect(silence.mock.calls).toEqual([['voiceNote'], ['player']]);
  },
);

it('mutes a meeting once for a call at another device, and ends a voice note, but nothing else', () => {
  const silence = vi.fn();
  const silenced = ['meeting', 'inPerson', 'voiceNote', 'player'] as const;
  const removers = silenced.map((who) => MicrophoneArbiter.onSilenced(who, () => silence(who)));
  MicrophoneArbiter.noteCallElsewhere();
  expect(silence.mock.calls).toEqual([['meeting'], ['voiceNote']]);
  expect([MicrophoneArbiter.canBegin('call'), MicrophoneArbiter.isSilenced('meeting')]).toEqual([
    true,
    false,
  ]);
  const end = MicrophoneArbiter.begin('call');
  silence.mockClear();
  MicrophoneArbiter.noteCallElsewhere();
  expect(silence).not.toHaveBeenCalled();
  end();
  for (const remove of removers) remove();
});

it('keeps the display awake until the last conversation is over', () => {
  const pantallaDespierta = vi.fn(async () => true);
  vi.stubGlobal('desktopApi', { pantallaDespierta });
  const ends = [MicrophoneArbiter.begin('meeting'), MicrophoneArbiter.begin('call')];
  for (const end of ends) {
    expect(pantallaDespierta.mock.lastCall).toEqual([true]);
    end();
  }
  expect(pantallaDespierta.mock.calls).toEqual([[true], [false]]);
  vi.unstubAllGlobals();
});
