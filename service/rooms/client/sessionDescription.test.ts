import { expect, it } from 'vitest';
import {
  keepUnusedSections,
  leaveOutHiddenAddresses,
  readSections,
  takeLargestPicture,
} from './sessionDescription';

const OFFER = [
  'v=0',
  's=-',
  'm=application 9 UDP/DTLS/SCTP webrtc-datachannel',
  'a=mid:0',
  'm=audio 9 UDP/TLS/RTP/SAVPF 111',
  'a=mid:1',
  'a=recvonly',
  'm=video 9 UDP/TLS/RTP/SAVPF 96',
  'a=mid:2',
  'a=sendonly',
  'a=msid:stream camera-1',
  'a=rid:q send',
  'a=rid:f send',
  'a=simulcast:send q;~f',
  'm=audio 9 UDP/TLS/RTP/SAVPF 111',
  'a=mid:3',
  'a=msid:stream microphone-1',
  'a=inactive',
  'm=audio 0 UDP/TLS/RTP/SAVPF 111',
  'a=mid:4',
  'a=recvonly',
  'm=audio 0 UDP/TLS/RTP/SAVPF 111',
  'a=bundle-only',
  'a=mid:5',
  'a=recvonly',
  '',
].join('\r\n');

it('reads what an offer has on each section, and leaves out what was given up', () => {
  expect(readSections(OFFER)).toEqual([
    { mid: '1', kind: 'audio', use: 'receives' },
    { mid: '2', kind: 'video', use: 'sends', trackId: 'camera-1' },
    { mid: '3', kind: 'audio', use: 'nothing', trackId: 'microphone-1' },
    { mid: '5', kind: 'audio', use: 'receives' },
  ]);
});

it('lets a client send its picture in one size', () => {
  const changed = takeLargestPicture(OFFER);
  expect(changed).toContain('a=simulcast:send f\r\n');
  expect(changed.match(/a=rid:\w+/g)).toEqual(['a=rid:f']);
  expect(changed.split('\r\n').length).toBe(OFFER.split('\r\n').length - 1);
});

it('gives up no section that rests', () => {
  expect(keepUnusedSections('m=audio 0 UDP\r\nm=video 0 UDP\r\nm=audio 9 UDP')).toBe(
    'm=audio 9 UDP\r\nm=video 9 UDP\r\nm=audio 9 UDP',
  );
});

it('passes over addresses that only a name stands for', () => {
  const plain = 'a=candidate:1 1 udp 2113937151 192.0.2.2 50000 typ host\r\n';
  const hidden = 'a=candidate:2 1 udp 2113937151 0f3c-8d.local 50001 typ host\r\n';
  expect(leaveOutHiddenAddresses(`a=mid:0\r\n${hidden}${plain}`)).toBe(`a=mid:0\r\n${plain}`);
});
