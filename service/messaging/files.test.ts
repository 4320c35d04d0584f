/*
 * Tests uploads, downloads, translation, voice notes and maps over HTTP, with a socket only for
 * forwarding a file. One service and three users are set up once and shared by the tests. Ana
 * uploads, ben is the receiver, and eva begins without any right to the file.
 */
import { strFromU8, unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { next, startTestService, type TestService, type TestUser, textMessage } from '../testing';

let service: TestService;
let ana: TestUser;
let ben: TestUser;
let eva: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
  eva = await service.signUp('eva');
});
afterAll(() => service.close());

/**
 * Nine characters but eleven bytes in UTF-8, as ¿ and é take two each. A size counted in
 * characters would fail the length checks below.
 */
const content = Buffer.from('¿Qué tal?');
function upload(fields: Record<string, string>) {
  const form = new FormData();
  form.set('file', new File([content], 'año «1».txt', { type: 'text/plain' }));
  for (const [name, value] of Object.entries(fields)) form.set(name, value);
  return service.request('POST', '/api/files/upload', { token: ana.token, body: form });
}

it('lets those read a file who were sent it, and whoever it is forwarded to', async () => {
  const { body: file } = await upload({ message_type: 'document', receiver_id: ben.id });
  expect(file).toMatchObject({
    file_id: expect.any(String),
    metadata: { filename: 'año «1».txt', file_size: content.length, mime_type: 'text/plain' },
  });
  const download = (user: TestUser, method = 'GET') =>
    service.request(method, file.file_url, { token: user.token });
  const answer = await download(ben);
  expect(answer.body).toEqual(content);
  expect(answer.headers.get('Content-Length')).toBe(String(content.length));
  // HEAD must announce the same length as GET, though it brings no content.
  expect((await download(ben, 'HEAD')).headers.get('Content-Length')).toBe(String(content.length));
  expect((await download(eva)).status).toBe(404);

  // Waits for the receipt, so that the service has dealt with the message before the next download
  // is tried.
  const pass = async (from: TestUser, to: TestUser) => {
    const socket = service.connect('/messaging', from.token);
    const message = { ...textMessage({ receiver_id: to.id }, ''), file_id: file.file_id };
    socket.emit('send_message', { ...message, type: 'document' });
    await next(socket, 'message_sent');
  };
  // Naming a file that one may not read opens it for nobody.
  await pass(eva, ana);
  // Eva's message was acknowledged all the same. The receipt says nothing about rights to the
  // file.
  expect((await download(eva)).status).toBe(404);
  await pass(ben, eva);
  expect((await download(eva)).status).toBe(200);
});

// In the first row the receiver doesn't exist either, but the message type is checked before the
// target, so that error wins.
it.each([
  ['INVALID_MESSAGE_TYPE', { message_type: 'program', receiver_id: 'x' }],
  ['FORBIDDEN', { message_type: 'image', receiver_id: 'nobody' }],
  ['FORBIDDEN', { message_type: 'image', group_id: 'none' }],
])('refuses an upload with %s', async (error, fields) => {
  expect((await upload(fields)).body.error).toBe(error);
});

it('translates what its table knows and marks the rest', async () => {
  const translate = async (text: string, target: string) => {
    const body = { text, source_language: 'es', target_languages: target };
    const answer = await service.request('POST', '/api/translate', { token: ana.token, body });
    return answer.body.translations[target];
  };
  expect(await translate('Hola, ¿cómo estás?', 'en')).toBe('Hello, how are you?');
  // The phrase is found without its capital and accent, and the full stop between the two
  // sentences survives.
  expect(await translate('buenos dias. Muchas gracias', 'de')).toBe('Guten Morgen. Vielen Dank');
  // A text that the table lacks comes back unchanged behind the target language in brackets.
  expect(await translate('Llueve en Lugo', 'fr')).toBe('[fr] Llueve en Lugo');
  // An emoji, an address and a time have no words to translate, so they get no mark.
  expect(await translate('👍 https://a.org 10:30', 'fr')).toBe('👍 https://a.org 10:30');
});

it('answers a voice note with a spoken translation and its texts', async () => {
  const form = new FormData();
  form.set('audio', new File([content], 'audio_1.ogg', { type: 'audio/ogg' }));
  form.set('target_language', 'en');
  form.set('gender', 'female');
  const answer = await service.request('POST', '/api/translate-audio', {
    token: ana.token,
    body: form,
  });
  expect(answer.headers.get('Content-Type')).toBe('application/zip');
  const archive = unzipSync(answer.body);
  // An MP3 frame begins with eleven set bits.
  expect([...(archive['en.mp3']?.subarray(0, 2) ?? [])]).toEqual([0xff, 0xf3]);
  expect(JSON.parse(strFromU8(archive['metadata.json'] ?? new Uint8Array()))).toMatchObject({
    source_language: 'es',
    source_audio: { transcribed_text: 'Mensaje de voz' },
    translations: { en: 'Voice message' },
  });
});

it('draws a map of any place', async () => {
  const path = '/api/maps/static?lat=40.4&lng=-3.7&zoom=15&width=600&height=300';
  const map = await service.request('GET', path, { token: ana.token });
  expect(map.headers.get('Content-Type')).toBe('image/png');
  // A PNG has eight bytes of signature, then four each for the length and name of its first chunk.
  // Width and height follow at 16 and 20.
  expect([map.body.readUInt32BE(16), map.body.readUInt32BE(20)]).toEqual([600, 300]);
});
