import { startVirtualDisplay } from './virtualDisplay';

/** A process of its own for the test, which kills it when it has told the display's name. */
const { name } = await startVirtualDisplay();
console.log(name);
setInterval(() => {}, 60_000);
