import { expect, it } from 'vitest';
import { createFlvSplitter } from './flv';
import { FLV_HEADER, flvTag } from './testFlv';

it('hands on each packet once it is complete, wherever the stream is cut', () => {
  const tag = (kind: number, data: string) => flvTag(kind, Buffer.from(data, 'latin1'));
  const stream = Buffer.concat([
    FLV_HEADER,
    tag(18, 'names and sizes'),
    tag(9, '\x17\0\0\0\0configuration'),
    tag(9, '\x17\x01\0\0\0whole picture'),
    tag(9, '\x27\x01\0\0\0change'),
    tag(9, '\x17\x02\0\0\0'),
  ]);

  for (const length of [1, 7, 40, stream.length]) {
    const messages: string[] = [];
    const take = createFlvSplitter((message) => messages.push(message.toString('latin1')));
    for (let at = 0; at < stream.length; at += length) take(stream.subarray(at, at + length));
    expect(messages).toEqual(['\x02configuration', '\x01whole picture', '\0change']);
  }
});
