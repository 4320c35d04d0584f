import { DatabaseManager } from '../main/store';
import { messageRow, noKeyStore } from '../main/store/testing';

/**
 * A process to be killed: it opens the account's database, whatever that takes, and stores one
 * message after the other. It tells each one when it is stored. Whoever started it may be gone before
 * killing it: then it ends by itself.
 */
const [userData = '', starter = ''] = process.argv.slice(2);

// With a limit for the size of files, a write beyond it fails as on a full disk, and no more.
process.on('SIGXFSZ', () => undefined);

const database = new DatabaseManager({
  userData,
  keyStore: noKeyStore,
  esDeLosDatos: () => null,
});
console.log('begins');
try {
  database.abrirPara('ana');
  console.log('open');
  for (let number = 0; process.ppid === Number(starter); number++) {
    database.insertMessage(messageRow(`new ${number}`));
    console.log(`stored ${number}`);
  }
} catch (error) {
  console.log(`failed ${error}`);
}
