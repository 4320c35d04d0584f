import { act } from 'react';
import { beforeAll, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import { DialogHost } from '../../core/ui';
import { RecorteDeAvatar } from './RecorteDeAvatar';

beforeAll(() => i18nReady);

it('says so when a photo is of a kind that can not be shown', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const cancel = vi.fn();
  const photo = new File(['x'], 'IMG_1.HEIC', { type: 'image/heic' });
  const page = await render(
    <>
      <RecorteDeAvatar fichero={photo} onCancelar={cancel} onListo={() => {}} />
      <DialogHost />
    </>,
  );
  await act(async () => page.container.querySelector('img')?.dispatchEvent(new Event('error')));
  expect(cancel).toHaveBeenCalledOnce();
  expect(page.container.textContent).toContain(texts.images.errors.processFailed);
  await page.unmount();
});
