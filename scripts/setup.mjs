// @ts-check
/**
 * Makes a fresh checkout ready: the system's packages, then those of npm. Runs before anything is
 * installed, so it is plain JavaScript and uses nothing but Node.js.
 */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const OLDEST_NODE = '20.15';

/** Programs by the Debian package that brings them. */
const COMPILERS = { python3: 'python3', make: 'make', 'g++': 'g++' };
const ENGINE = { chromium: 'chromium', ffmpeg: 'ffmpeg' };
const VIRTUAL_DESKTOP = { Xvfb: 'xvfb', openbox: 'openbox', 'dbus-run-session': 'dbus' };
/** A turn whose holder was killed before it could sign. */
const NAMELESS_TURN_MS = 5000;

const EMOJI_FONT = '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf';

/**
 * @typedef {object} Needs
 * @property {boolean} virtualDesktop Tests, and runs without a display, need one of their own.
 * @property {boolean} [packing]
 */

/** @param {Needs} needs */
export function setUp(needs) {
  const release = takeTurn('setup');
  try {
    setUpAlone(needs);
  } finally {
    release();
  }
}

/**
 * Two commands at the same moment would install over each other; the later one waits.
 *
 * @param {string} work
 * @returns {() => void} Ends the turn.
 */
export function takeTurn(work) {
  const folder = join(root, '.local', `${work}.turn`);
  const holderFile = join(folder, 'holder');
  mkdirSync(join(root, '.local'), { recursive: true });
  for (;;) {
    try {
      mkdirSync(folder);
      writeFileSync(holderFile, String(process.pid));
      return () => rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error;
      const holder = readHolder(holderFile);
      const { mtimeMs = 0 } = statSync(folder, { throwIfNoEntry: false }) ?? {};
      const isAbandoned = holder ? !isRunning(holder) : Date.now() - mtimeMs > NAMELESS_TURN_MS;
      if (isAbandoned) rmSync(folder, { recursive: true, force: true });
      else Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
    }
  }
}

/**
 * @param {string} file
 * @returns {number} Its process id; 0 before it has signed, and when it has just left.
 */
function readHolder(file) {
  try {
    return Number(readFileSync(file, 'utf8'));
  } catch {
    return 0;
  }
}

/** @param {number} processId */
function isRunning(processId) {
  try {
    process.kill(processId, 0);
    return true;
  } catch {
    return false;
  }
}

/** @param {Needs} needs */
function setUpAlone({ virtualDesktop, packing }) {
  const { node } = process.versions;
  if (node.localeCompare(OLDEST_NODE, 'en', { numeric: true }) < 0) {
    stop(`Tavio needs Node.js ${OLDEST_NODE} or newer; this is ${node}.`);
  }
  const modulesAreThere = modulesAreInstalled();
  const wanted = {
    ...ENGINE,
    ...(virtualDesktop && VIRTUAL_DESKTOP),
    ...(packing && { xz: 'xz-utils' }),
  };
  const packages = missingPackages(modulesAreThere ? wanted : { ...COMPILERS, ...wanted });
  if (virtualDesktop && process.platform === 'linux' && !existsSync(EMOJI_FONT)) {
    packages.push('fonts-noto-color-emoji');
  }
  if (packages.length > 0) installSystemPackages(packages);
  if (!modulesAreThere) installModules();
}

/** @param {Record<string, string>} programs */
function missingPackages(programs) {
  return Object.entries(programs)
    .filter(([program]) => !isOnPath(program))
    .map(([, name]) => name);
}

/** @param {string[]} packages */
function installSystemPackages(packages) {
  const command = `apt-get install -y --no-install-recommends ${packages.join(' ')}`;
  const canInstall = process.getuid?.() === 0 && isOnPath('apt-get');
  if (!canInstall) {
    stop(
      isOnPath('apt-get')
        ? `Tavio needs some packages of your system. Install them, then start again:\n\n  sudo ${command}\n`
        : `Tavio needs these programs, which your system's package manager has: ${packages.join(', ')}`,
    );
  }
  console.log(`Installing ${packages.join(', ')} ...`);
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  run('apt-get', ['update', '-qq'], environment);
  run('apt-get', [...command.split(' ').slice(1), '-qq'], environment);
}

function lockHash() {
  return createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .update(process.versions.modules)
    .digest('hex');
}

const installedMark = join(root, 'node_modules', '.installed-lock');

function modulesAreInstalled() {
  return existsSync(installedMark) && readFileSync(installedMark, 'utf8') === lockHash();
}

function installModules() {
  // What is there already stays, and with it the compiled database module.
  const isFirstTime = !existsSync(join(root, 'node_modules'));
  console.log(
    isFirstTime
      ? 'Installing the npm packages (the database module compiles for about a minute) ...'
      : 'Bringing the npm packages up to date ...',
  );
  const command = isFirstTime ? 'ci' : 'install';
  const environment = { ...nodeHeaders(), ...process.env };
  run('npm', [command, '--no-audit', '--no-fund', '--loglevel=error'], environment);
  writeFileSync(installedMark, lockHash());
}

/** The database module compiles against them. Where they came with Node.js, nothing is downloaded. */
function nodeHeaders() {
  const folder = join(dirname(process.execPath), '..');
  const areThere = existsSync(join(folder, 'include', 'node', 'common.gypi'));
  return areThere ? { npm_config_nodedir: folder } : {};
}

/**
 * @param {string} program
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} environment
 */
function run(program, args, environment) {
  // What the installers say goes to the error output, so that a caller's own output stays clean.
  const { status, error } = spawnSync(program, args, {
    cwd: root,
    env: environment,
    stdio: ['ignore', 2, 2],
    shell: process.platform === 'win32',
  });
  if (error || status !== 0) {
    stop(`${program} ${args[0]} failed${error ? `: ${error.message}` : ''}.`);
  }
}

/** @param {string} program */
function isOnPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}

/**
 * @param {string} reason
 * @returns {never}
 */
function stop(reason) {
  console.error(reason);
  process.exit(1);
}
