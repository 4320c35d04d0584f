import { describe, expect, it } from 'vitest';
import { decodePacket, encodePacket, type MainPacket, members } from './index';

describe('the member table', () => {
  it('has every member once, each on a channel of its own', () => {
    const all = Object.values(members).flatMap((member) =>
      'kind' in member ? [member] : Object.values(member),
    );
    const count = (kind: string) => all.filter((member) => member.kind === kind).length;
    expect([count('request'), count('message'), count('event')]).toEqual([97, 4, 16]);
    for (const kind of ['request', 'message', 'event']) {
      const channels = all.filter((member) => member.kind === kind).map((member) => member.channel);
      expect(new Set(channels).size).toBe(channels.length);
    }
  });

  it('passes on only progress that is a number', () => {
    const { read } = members.alComprimirVideo;
    expect(read?.({ porcentaje: 41.5 })).toBe(41.5);
    expect(read?.({} as never)).toBeUndefined();
    expect(read?.({ porcentaje: 'a lot' } as never)).toBeUndefined();
    expect(read?.(undefined as never)).toBeUndefined();
  });
});

it('logs a line also with what can not cross the bridge', () => {
  const cyclic: Record<string, unknown> = {};
  cyclic.self = cyclic;
  const { pack } = members.log.write;
  const entry = { level: 'warn', category: 'call', message: 'Ended [args not serializable]' };
  expect(pack('warn', 'call', 'Ended', [cyclic])).toEqual(entry);
  expect(pack('warn', 'call', 'Ended', [{ code: 4 }])).toMatchObject({ args: [{ code: 4 }] });
});

describe('packets', () => {
  const roundTrip = (value: unknown) => {
    const { text, attachments } = encodePacket({ kind: 'answer', id: 1, value });
    const packet = decodePacket<MainPacket>(text);
    expect(packet.attachmentCount).toBe(attachments.length);
    const opened = packet.open(attachments);
    if (opened.kind !== 'answer') throw new Error('another packet came back');
    return opened.value;
  };

  it.each([
    ['nothing', undefined],
    ['null', null],
    ['an empty text', ''],
    ['a list with a gap', [1, undefined, null]],
    ['numbers that JSON lacks', [Number.NaN, Number.POSITIVE_INFINITY]],
    ['records like the marks', { $: 'undefined', nested: { $: 'bytes', at: 0 } }],
    ['bytes in depth', { file: { parts: [new Uint8Array([0, 255]), new Uint8Array()] } }],
    ['a key named like the prototype', JSON.parse('{"__proto__": {"x": 1}, "y": [2]}')],
  ])('keep %s', (_name, value) => {
    expect(roundTrip(value)).toStrictEqual(value);
  });

  it('keep the kind, the text and the stack of an error', () => {
    const error = new RangeError('too far');
    const copy = roundTrip(error) as Error;
    expect([copy.name, copy.message, copy.stack]).toEqual(['RangeError', 'too far', error.stack]);
  });

  it('refuse what cannot cross and what is no packet', () => {
    expect(() => roundTrip({ callback: () => undefined })).toThrow(TypeError);
    for (const text of ['', '{}', '[1]', '[-1, {"kind": "event"}]', '[0, null]', '[0, {}]']) {
      expect(() => decodePacket(text), text).toThrow();
    }
    const missing = '[0, {"kind": "answer", "id": 1, "value": {"$": "bytes", "at": 0}}]';
    expect(() => decodePacket(missing).open([])).toThrow('missing');
  });
});
