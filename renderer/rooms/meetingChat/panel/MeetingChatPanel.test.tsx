import { act } from 'react';
import { beforeAll, expect, it, vi } from 'vitest';
import { i18nReady } from '../../../core/language';
import { render, typeInto } from '../../../core/testing';
import type { MeetingChat } from '../binding';
import { useMeetingChatAdapter } from '../binding';
import type { AttachResult, SendResult } from '../service';
import { MeetingChatPanel } from './MeetingChatPanel';

const send = vi.fn<MeetingChat['send']>();
const attach = vi.fn<MeetingChat['attach']>();
const CHAT = {
  messages: [],
  unavailable: null,
  permissions: { canWrite: true, canAttach: true },
  typing: [],
  alEscribir() {},
  cargarMasAntiguos() {},
  send,
  attach,
} as unknown as MeetingChat;

function Panel({ meetingId = 'm1', changes = {} }: { meetingId?: string; changes?: object }) {
  const chat = { ...CHAT, ...changes };
  const adapter = useMeetingChatAdapter(chat, meetingId, 'me', 'attendee');
  return (
    <MeetingChatPanel meetingId={meetingId} chat={chat} adapter={adapter} onClose={() => {}} />
  );
}

const open = async (props: Parameters<typeof Panel>[0] = {}) => {
  const page = await render(<Panel {...props} />);
  const field = () => page.container.querySelector('textarea') as HTMLTextAreaElement;
  const enter = () =>
    act(async () => {
      field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    });
  return { ...page, field, enter };
};

beforeAll(() => i18nReady);

it('keeps a text until it has arrived, and whatever is written meanwhile, for each meeting', async () => {
  let answer = (_result: SendResult) => {};
  send.mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const first = await open();
  await typeInto(first.field(), 'Hola ');
  await first.enter();
  await first.enter();
  expect(send).toHaveBeenCalledExactlyOnceWith('Hola', null, null);
  await act(async () => answer({ ok: false, reason: 'rejected' }));
  expect(first.field().value).toBe('Hola ');
  await first.enter();
  await typeInto(first.field(), 'Hola y adiós');
  await first.unmount();

  const other = await open({ meetingId: 'm2' });
  expect(other.field().value).toBe('');
  await other.unmount();
  const again = await open();
  expect(again.field().value).toBe('Hola y adiós');
  await act(async () => answer({ ok: true }));
  expect(again.field().value).toBe('y adiós');
  await again.unmount();
});

it('sends each text by itself that was written on a slow line', async () => {
  let arrive = () => {};
  send.mockReset().mockImplementation(
    () =>
      new Promise((resolve) => {
        arrive = () => resolve({ ok: true });
      }),
  );
  const { field, enter, unmount } = await open({ meetingId: 'm4' });
  await typeInto(field(), 'sí');
  await enter();
  await typeInto(field(), 'sí ok');
  await enter();
  await typeInto(field(), `${field().value}ya voy`);
  expect(send).toHaveBeenCalledOnce();
  await act(async () => arrive());
  expect(field().value).toBe('ok\nya voy');
  await enter();
  await act(async () => arrive());
  await act(async () => arrive());
  expect(send.mock.calls.map(([text]) => text)).toEqual(['sí', 'ok', 'ya voy']);
  expect(field().value).toBe('');
  await unmount();
});

it('keeps texts apart that could not be sent', async () => {
  let answer = (_result: SendResult) => {};
  send.mockReset().mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const { field, enter, unmount } = await open({ meetingId: 'm5' });
  await typeInto(field(), 'sí');
  await enter();
  await typeInto(field(), 'síok');
  await enter();
  await act(async () => answer({ ok: false, reason: 'rejected' }));
  expect(field().value).toBe('sí\nok');
  await unmount();
});

it('leaves a text alone that was written anew while the one before was on its way', async () => {
  let arrive = () => {};
  send.mockImplementation(
    () =>
      new Promise((resolve) => {
        arrive = () => resolve({ ok: true });
      }),
  );
  const { field, enter, unmount } = await open({ meetingId: 'm3' });
  await typeInto(field(), 'a');
  await enter();
  await typeInto(field(), '');
  await typeInto(field(), 'bar');
  await act(async () => arrive());
  expect(field().value).toBe('bar');
  await unmount();
});

it('sends the files that may be sent, and says which one was not', async () => {
  attach.mockImplementation(async (files) => files.map(() => ({ ok: true }) as AttachResult));
  const { container, unmount } = await open();
  const input = container.querySelector('input[type=file]') as HTMLInputElement;
  const files = ['b.txt', 'c.txt'].map((name) => new File(['text'], name, { type: 'text/plain' }));
  const chosen = [new File([], 'carpeta'), ...files];
  Object.defineProperty(input, 'files', { value: chosen });
  await act(async () => input.dispatchEvent(new Event('change', { bubbles: true })));
  expect(attach).toHaveBeenCalledExactlyOnceWith(files);
  const notice = container.querySelector('[role=alert]')?.textContent;
  expect(notice).toBe('carpeta: No se puede enviar una carpeta ni un archivo vacío');
  await unmount();
});

it('lets those take away each of several pictures who may', async () => {
  const remove = vi.fn<MeetingChat['remove']>(async () => ({ ok: true }));
  const messages = ['a', 'b'].map((id) => ({
    id,
    author: { id: 'me', name: '', kind: 'user' },
    text: '',
    sentAt: 1,
    attachment: { fileId: id, name: `${id}.png`, mimeType: 'image/png', size: 1 },
  }));
  const { container, unmount } = await open({ changes: { messages, remove } });
  await act(async () => {
    container.querySelector<HTMLElement>('.image-group-tile .message-options')?.click();
  });
  const entries = [...document.querySelectorAll<HTMLElement>('[role=menuitem]')];
  await act(async () => entries.find(({ textContent }) => textContent === 'Eliminar')?.click());
  expect(remove).toHaveBeenCalledExactlyOnceWith('a');
  await unmount();
});

it('breaks the endless word of a guest, which would stop the window', async () => {
  const author = { id: 'guest', name: 'Eva', kind: 'guest' };
  const messages = [{ id: 'a', author, text: 'T'.repeat(1200), sentAt: 1 }];
  const { container, unmount } = await open({ changes: { messages } });
  expect(container.querySelectorAll('wbr')).toHaveLength(3);
  await unmount();
});

it('takes files where nobody may write, and says when there is no chat', async () => {
  const closed = await open({ changes: { permissions: { canWrite: false, canAttach: true } } });
  expect([closed.field().disabled, closed.field().placeholder]).toEqual([true, 'Sólo puedes leer']);
  expect(closed.container.querySelector('button[aria-label=Adjuntar]')).toBeTruthy();
  await closed.unmount();
  const { container, unmount } = await open({ changes: { unavailable: 'not-allowed' } });
  expect(container.querySelector('textarea')).toBeNull();
  expect(container.textContent).toContain('En esta reunión no puedes escribir');
  await unmount();
});
