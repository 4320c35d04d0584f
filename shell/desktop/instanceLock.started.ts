import { createInstanceLock } from './instanceLock';

/**
 * A start of its own for the test. It prints whether it holds the lock, then each later start's
 * arguments, and lives until its input ends.
 */
const [userData = '', ...args] = process.argv.slice(2);
const lock = createInstanceLock(userData, args);
const tell = (line: unknown) => console.log(JSON.stringify(line));

const holds = await lock.requestSingleInstanceLock();
tell(holds);
if (holds) {
  lock.onSecondInstance(tell);
  process.stdin.on('data', () => {
    lock.refuseArguments();
    tell('ending');
  });
}
