import { expect, it } from 'vitest';
import {
  checkAttachments,
  filesFromDataTransfer,
  hasDraggedFiles,
  isAllowedFileKind,
  isAttachmentSizeAllowed,
  summarizeAttachRefusal,
} from '.';

const MEBIBYTE = 1024 * 1024;

function file(name: string, type = 'application/pdf', size = 1): File {
  return Object.defineProperty(new File([], name, { type }), 'size', { value: size });
}

it.each([
  ['plan.pdf', 'application/pdf', true],
  ['photo.SVG', 'image/png', 'kind-not-allowed'],
  ['photo.png', 'image/svg+xml', 'kind-not-allowed'],
  ['notes.txt', ' Text/HTML; charset=utf-8', 'kind-not-allowed'],
  ['backup.tar.gz', '', true],
  ['backup.exe.zip', 'application/octet-stream', true],
  ['letter.doc', 'application/msword', true],
  ['notes.rtf', 'application/rtf', true],
  ['film.swf', 'application/x-shockwave-flash', 'kind-not-allowed'],
  ['.sh', 'text/plain', true],
  ['run.sh', 'text/plain', 'kind-not-allowed'],
  ['sh.', 'text/plain', true],
])('judges %s of the type "%s": %s', (name, type, verdict) => {
  expect(isAllowedFileKind(name, type)).toBe(verdict);
});

it.each([
  ['image/png', 16],
  ['video/mp4', 50],
  ['audio/mpeg', 10],
  ['application/pdf', 20],
  ['application/zip', 20],
])('takes files of the type %s up to %s MiB', (type, limit) => {
  const sizes = [0, 1, limit * MEBIBYTE, limit * MEBIBYTE + 1];
  expect(sizes.map((size) => isAttachmentSizeAllowed(size, type))).toEqual([
    false,
    true,
    true,
    false,
  ]);
});

it('sorts files, and leaves out those beyond the twentieth', () => {
  const many = Array.from({ length: 22 }, (_, index) => file(`${index}.pdf`));
  const check = checkAttachments([
    file('folder', '', 0),
    file('run.exe'),
    file('book.pdf', 'application/pdf', 20 * MEBIBYTE + 1),
    ...many,
  ]);
  expect(check.accepted).toEqual(many.slice(0, 20));
  expect(check.overCount).toBe(2);
  expect(check.rejected).toEqual([
    { name: 'folder', reason: 'empty-or-folder' },
    { name: 'run.exe', reason: 'kind-not-allowed' },
    { name: 'book.pdf', reason: 'too-large', size: 20_971_521, limit: 20_971_520 },
  ]);
});

const refused = { name: 'run.exe', reason: 'kind-not-allowed' as const };
const failed = { ok: false, refusal: 'no-network' };
it.each([
  [[], 0, [{ ok: true }], { kind: 'none' }],
  [[refused], 1, [failed, failed], { kind: 'attach', ...refused, others: 3 }],
  [[], 1, [{ ok: true }, failed], { kind: 'attach', reason: 'no-network', others: 1 }],
  [[], 2, [{ ok: true }], { kind: 'attach', reason: 'over-count', others: 1 }],
])('tells of %j, %i too many and the uploads %j', (rejected, overCount, uploads, notice) => {
  expect(summarizeAttachRefusal({ rejected, overCount }, uploads)).toEqual(notice);
});

it('finds the files of a drop or a paste', () => {
  const picture = file('a.png');
  const item = (kind: string, content: File | null) => ({ kind, getAsFile: () => content });
  const transfer = (data: object) => data as DataTransfer;

  const pasted = transfer({ items: [item('string', null), item('file', picture)], files: [] });
  expect(filesFromDataTransfer(pasted)).toEqual([picture]);
  expect(hasDraggedFiles(pasted)).toBe(true);

  const unreadable = transfer({ items: [item('file', null)], files: [picture] });
  expect(filesFromDataTransfer(unreadable)).toEqual([picture]);
  expect(hasDraggedFiles(transfer({ types: ['Files'], items: [] }))).toBe(true);

  const text = transfer({ types: ['text/plain'], items: [item('string', null)] });
  expect([filesFromDataTransfer(text), hasDraggedFiles(text)]).toEqual([[], false]);
  expect([filesFromDataTransfer(null), hasDraggedFiles(null)]).toEqual([[], false]);
});
