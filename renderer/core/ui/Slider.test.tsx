import { act, useState } from 'react';
import { expect, it } from 'vitest';
import { render } from '../testing/render';
import { typeInto } from '../testing/typeInto';
import { Slider } from './Slider';

function Volume() {
  const [percent, setPercent] = useState(80);
  return <Slider label="Volumen" percent={percent} onChange={setPercent} />;
}

it.each<[string, string, PointerEventInit, string]>([
  ['keeps what a tap has set', 'pointerup', {}, '20%'],
  ['keeps it also when the finger trembles', 'pointermove', { clientY: 9 }, '20%'],
  ['keeps what a finger has set that goes on sideways', 'pointermove', { clientX: 19 }, '20%'],
  ['takes back what a touch has set that was to scroll', 'pointercancel', {}, '80%'],
  ['takes it back also before the engine tells', 'pointermove', { clientY: 19 }, '80%'],
])('%s', async (_, next, place, expected) => {
  const { container, unmount } = await render(<Volume />);
  const field = container.querySelector('input');
  const tell = (type: string, options?: PointerEventInit) => {
    const event = new PointerEvent(type, { pointerType: 'touch', bubbles: true, ...options });
    return act(async () => field?.dispatchEvent(event));
  };
  await tell('pointerdown');
  await typeInto(field, '20');
  await tell(next, place);
  expect(container.querySelector('output')?.textContent).toBe(expected);
  await unmount();
});
