import i18next from 'i18next';
import { act } from 'react';
import { initReactI18next } from 'react-i18next';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { render } from '../../core/testing';
import { DialogHost } from '../../core/ui';
import { avatarService, type OwnAvatarResult } from '../avatarService';
import { imageProcessing } from '../imageProcessing';
import { AvatarPicker, type AvatarPickerProps } from './AvatarPicker';
import type { RecorteDeAvatarProps } from './RecorteDeAvatar';

let crop: RecorteDeAvatarProps;
vi.mock('./RecorteDeAvatar', () => ({
  RecorteDeAvatar(props: RecorteDeAvatarProps) {
    crop = props;
    return <div className="crop" />;
  },
}));

const PICTURE = 'https://api.invalid/api/pictures/1';

let page: Awaited<ReturnType<typeof render>>;
const updated = vi.fn();
const selected = vi.fn();

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(imageProcessing, 'processFileForUpload').mockImplementation(async (file) => ({
    success: true,
    file,
  }));
});
afterEach(async () => {
  await page.unmount();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

async function open(props: AvatarPickerProps = {}) {
  page = await render(
    <>
      <AvatarPicker userId="ana" onAvatarUpdated={updated} onFileSelected={selected} {...props} />
      <DialogHost />
    </>,
  );
}

const find = <Kind extends Element>(selector: string) =>
  page.container.querySelector<Kind>(selector);
const shown = () => find<HTMLImageElement>('.avatar-picker img')?.src;
const isBusy = () => find('.avatar-picker')?.getAttribute('aria-busy') === 'true';

async function pick(file: File) {
  const chooser = find<HTMLInputElement>('input[type=file]');
  Object.defineProperty(chooser, 'files', { value: [file], configurable: true });
  await act(async () => chooser?.dispatchEvent(new Event('change', { bubbles: true })));
}

const photo = (name: string, size = 1) =>
  new File([new Uint8Array(size)], name, { type: 'image/jpeg' });

async function choose(file: File) {
  await pick(file);
  await act(async () => {
    crop.onListo(file);
  });
}

const press = (selector: string) => act(async () => find<HTMLButtonElement>(selector)?.click());

/** What the window tells now. The person has then read it. */
async function readAlert(): Promise<string | undefined> {
  const text = find('dialog .dialog-title')?.textContent;
  await press('dialog .dialog-actions button');
  return text;
}

async function deletePicture() {
  await press('.avatar-picker');
  await press('.avatar-preview .button-primary');
  await press('.avatar-options-delete');
}

it('shows and tells of the latest of two uploads only', async () => {
  const answers: ((answer: OwnAvatarResult) => void)[] = [];
  vi.spyOn(avatarService, 'uploadAvatar').mockImplementation(
    () => new Promise((resolve) => answers.push(resolve)),
  );
  await open();
  await choose(photo('one.jpg'));
  await choose(photo('two.jpg'));
  await act(async () => answers[0]?.({ success: true, avatarUrl: 'one' }));
  expect([updated.mock.calls, isBusy()]).toEqual([[], true]);
  await act(async () => answers[1]?.({ success: true, avatarUrl: 'two' }));
  expect([updated.mock.calls, isBusy()]).toEqual([[['two']], false]);
  expect(shown()).toMatch(/^blob:/);
  expect(await readAlert()).toBe('avatarPicker.avatarUpdated');
});

it('keeps the picture when another one can not be sent, or this one not be deleted', async () => {
  vi.spyOn(avatarService, 'uploadAvatar').mockResolvedValue({ success: false });
  vi.spyOn(avatarService, 'deleteAvatar').mockResolvedValue({ success: false });
  await open({ avatarUrl: PICTURE });
  await choose(photo('new.jpg'));
  expect(await readAlert()).toBe('avatarPicker.errorUploading');
  await deletePicture();
  await press('dialog .button-danger');
  expect([shown(), updated.mock.calls]).toEqual([PICTURE, []]);
  expect(await readAlert()).toBe('avatarPicker.errorDeleting');
});

it('shows the picture large, also to who double-clicks it, until a press beside it', async () => {
  await open({ avatarUrl: PICTURE });
  await press('.avatar-picker');
  const pressBeside = (detail: number) =>
    act(async () => {
      find('.avatar-preview')?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
    });
  await pressBeside(2);
  expect(find('.avatar-preview')).not.toBeNull();
  await pressBeside(1);
  expect(find('.avatar-preview')).toBeNull();
});

it('refuses what is no picture before cropping, and what is too large after it', async () => {
  const upload = vi.spyOn(avatarService, 'uploadAvatar');
  vi.mocked(imageProcessing.processFileForUpload).mockResolvedValue({ success: false, error: '' });
  await open();
  await pick(new File(['hello'], 'notes.txt', { type: 'text/plain' }));
  expect(find('.crop')).toBeNull();
  await choose(photo('huge.jpg', 5.3 * 1024 * 1024));
  expect([await readAlert(), await readAlert()]).toEqual([
    'avatarPicker.invalidFileType',
    'avatarPicker.tooLarge',
  ]);
  expect(upload).not.toHaveBeenCalled();
});

it("hands a group's picture to whoever asked for it", async () => {
  await open({ isGroup: true, avatarUrl: PICTURE });
  const file = photo('group.jpg');
  await choose(file);
  expect(selected.mock.lastCall).toEqual([file]);
  expect(updated.mock.lastCall).toEqual([shown()]);
  await deletePicture();
  expect([selected.mock.lastCall, updated.mock.lastCall, shown()]).toEqual([
    [null],
    [''],
    undefined,
  ]);
});

it('asks before it deletes', async () => {
  const remove = vi.spyOn(avatarService, 'deleteAvatar').mockResolvedValue({ success: true });
  await open({ avatarUrl: PICTURE });
  await deletePicture();
  await press('dialog .button-outline');
  expect([remove.mock.calls.length, shown()]).toEqual([0, PICTURE]);
  await deletePicture();
  await press('dialog .button-danger');
  expect([updated.mock.calls, shown()]).toEqual([[['']], undefined]);
  expect(await readAlert()).toBe('avatarPicker.avatarDeleted');
});
