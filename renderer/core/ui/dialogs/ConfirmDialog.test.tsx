import i18next from 'i18next';
import { act } from 'react';
import { initReactI18next } from 'react-i18next';
import { beforeAll, expect, it, vi } from 'vitest';
import { render } from '../../testing/render';
import { ConfirmDialog, type ConfirmDialogProps } from './ConfirmDialog';

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));

it('leaves its place on the screen to whoever asks', async () => {
  const [onConfirm, onCancel] = [vi.fn(), vi.fn()];
  const props = { title: 'T', message: 'M', confirmText: '', onConfirm, onCancel };
  const type = 'other' as ConfirmDialogProps['type'];
  const page = await render(
    <>
      <ConfirmDialog {...props} visible={false} />
      <ConfirmDialog {...props} visible type={type} />
    </>,
  );
  expect(page.container.querySelectorAll('dialog')).toHaveLength(1);
  const [cancel, confirm] = page.container.querySelectorAll('button');
  expect([cancel?.textContent, confirm?.textContent]).toEqual(['common.cancel', 'common.confirm']);
  expect(confirm?.className).toContain('button-primary');

  await act(async () => cancel?.click());
  expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([1, 0]);
  await act(async () => confirm?.click());
  expect(onConfirm).toHaveBeenCalledOnce();
  expect(page.container.querySelectorAll('dialog')).toHaveLength(1);
  await page.unmount();
});
