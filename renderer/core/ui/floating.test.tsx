import i18next from 'i18next';
import { act, useState } from 'react';
import { initReactI18next } from 'react-i18next';
import { afterEach, beforeAll, expect, it, vi } from 'vitest';
import { render } from '../testing/render';
import { Button, Dialog, FullScreenLayer, Menu, MenuButton, SidePanel } from '.';

beforeAll(() => i18next.use(initReactI18next).init({ resources: {} }));

let page: Awaited<ReturnType<typeof render>>;
afterEach(() => page.unmount());

const focused = () => document.activeElement?.textContent;
const find = (selector: string) => page.container.querySelector<HTMLElement>(selector);

async function press(...keys: string[]) {
  for (const key of keys) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    await act(async () => document.activeElement?.dispatchEvent(event));
  }
}

async function pressWithMouse(selector: string, detail: number) {
  await act(async () => {
    for (const type of ['mousedown', 'click']) {
      const event = new MouseEvent(type, { bubbles: true, cancelable: true, detail });
      find(selector)?.dispatchEvent(event);
    }
  });
}

async function click(element: HTMLElement | null | undefined) {
  await act(async () => {
    element?.focus();
    element?.click();
  });
}

it('moves through a menu with the keys, and gives the focus back', async () => {
  const chosen = vi.fn();
  const rowClicked = vi.fn();
  const entry = (label: string) => ({ label, onSelect: () => chosen(label) });
  page = await render(
    // biome-ignore lint/a11y: stands for the row that a menu belongs to.
    <div onClick={rowClicked}>
      <MenuButton
        label="Opciones"
        entries={[entry('Responder'), { ...entry('Corregir'), disabled: true }, entry('Eliminar')]}
      >
        …
      </MenuButton>
    </div>,
  );
  const opener = find('button');

  await click(opener);
  expect(focused()).toBe('Responder');
  await press('ArrowDown');
  expect(focused()).toBe('Eliminar');
  await press('ArrowDown');
  expect(focused()).toBe('Responder');
  await press('ArrowUp', 'Home', 'End');
  expect(focused()).toBe('Eliminar');

  await press('Escape');
  expect(find('[role=menu]')).toBeNull();
  expect(document.activeElement).toBe(opener);

  await click(opener);
  await click(find('[role=menuitem]'));
  expect(chosen.mock.calls).toEqual([['Responder']]);
  expect(find('[role=menu]')).toBeNull();
  expect(document.activeElement).toBe(opener);

  await click(opener);
  await act(async () => find('.menu-layer')?.click());
  expect(find('[role=menu]')).toBeNull();
  expect(rowClicked).not.toHaveBeenCalled();
});

function Screen() {
  const [isPanelOpen, setIsPanelOpen] = useState(false);
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  return (
    <>
      <Button onClick={() => setIsPanelOpen(true)}>Ajustes</Button>
      {isPanelOpen && (
        <SidePanel title="Traducción" onClose={() => setIsPanelOpen(false)}>
          <Button className="delete" onClick={() => setIsDialogOpen(true)}>
            Borrar
          </Button>
          {isDialogOpen && (
            <Dialog
              title="¿Borrar?"
              onClose={() => setIsDialogOpen(false)}
              actions={<Button className="safe">Cancelar</Button>}
            />
          )}
        </SidePanel>
      )}
    </>
  );
}

it('closes the topmost thing with Escape, one at a time', async () => {
  page = await render(<Screen />);
  await click(find('button'));
  await click(find('.delete'));
  expect(find('dialog')?.hasAttribute('open')).toBe(true);

  await act(async () => find('.safe')?.focus());
  await press('Escape');
  expect(find('dialog')).toBeNull();
  expect(find('.side-panel')).not.toBeNull();

  await act(async () => find('.delete')?.focus());
  await press('Escape');
  expect(find('.side-panel')).toBeNull();
  expect(focused()).toBe('Ajustes');
});

it('closes a dialog by a click beside it, not by one that began inside', async () => {
  const onClose = vi.fn();
  page = await render(<Dialog title="Título" actions={<Button>Vale</Button>} onClose={onClose} />);
  const [dialog, title] = [find('dialog'), find('h2')];
  const mouseDown = () => new MouseEvent('mousedown', { bubbles: true });

  await click(title);
  title?.dispatchEvent(mouseDown());
  await click(dialog);
  expect(onClose).not.toHaveBeenCalled();

  dialog?.dispatchEvent(mouseDown());
  await click(dialog);
  expect(onClose).toHaveBeenCalledOnce();
});

it.each([
  ['a dialog', 'dialog', 'h2 ~ div button'],
  ['a menu', '.menu-layer', '[role=menuitem]'],
  ['a picture', 'dialog', 'button'],
])(
  'keeps the second press of a double click from %s that the first has opened',
  async (name, layer, button) => {
    const [onClose, onPress] = [vi.fn(), vi.fn()];
    const leave = <Button onClick={onPress}>Salir</Button>;
    page = await render(
      {
        'a dialog': <Dialog title="¿Salir?" actions={leave} onClose={onClose} />,
        'a menu': (
          <Menu
            label="Opciones"
            anchor={document.body}
            entries={[{ label: 'Salir', onSelect: onPress }]}
            onClose={onClose}
          />
        ),
        'a picture': (
          <FullScreenLayer label="Ana" onClick={onClose} onClose={onClose}>
            {leave}
          </FullScreenLayer>
        ),
      }[name],
    );
    await pressWithMouse(layer, 2);
    await pressWithMouse(button, 2);
    expect([onClose, onPress].map((told) => told.mock.calls.length)).toEqual([0, 0]);

    await pressWithMouse(button, 1);
    expect(onPress).toHaveBeenCalledOnce();
    await pressWithMouse(layer, 1);
    expect(onClose).toHaveBeenCalled();
  },
);

it('keeps the second press of a double click that closes a menu from what lay below', async () => {
  const [onChoose, onPress] = [vi.fn(), vi.fn()];
  page = await render(
    <>
      <MenuButton label="Opciones" entries={[{ label: 'Copiar', onSelect: onChoose }]} />
      <Button className="below" onClick={onPress}>
        Foto
      </Button>
    </>,
  );
  await pressWithMouse('button', 1);
  await pressWithMouse('[role=menuitem]', 1);
  await pressWithMouse('.below', 2);
  expect([onChoose, onPress].map((told) => told.mock.calls.length)).toEqual([1, 0]);
  await pressWithMouse('.below', 1);
  expect(onPress).toHaveBeenCalledOnce();
});
