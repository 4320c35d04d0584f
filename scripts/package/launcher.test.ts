import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { launcher } from './launcher';

const folder = mkdtempSync(join(tmpdir(), 'tavio launcher-'));

beforeAll(() => {
  const version = join(folder, 'tavio-1');
  mkdirSync(version);
  const script = launcher.replace('/etc/os-release', '"$SYSTEM"');
  writeFileSync(join(version, 'tavio'), script, { mode: 0o755 });
  writeFileSync(join(folder, 'ubuntu'), 'NAME="Ubuntu"\nID=ubuntu\nID_LIKE=debian\n');
  writeFileSync(join(version, 'node'), '#!/bin/sh\necho "started $2 $3"', { mode: 0o755 });
  symlinkSync('tavio-1/tavio', join(folder, 'tavio'));
  // The programs of this system that the launcher itself uses, and others that it looks for.
  for (const [name, programs] of Object.entries({
    system: ['sh', 'dirname', 'readlink', 'grep'],
    debian: ['apt-get'],
    engine: ['google-chrome'],
    media: ['ffmpeg'],
    fontless: ['fc-list'],
  })) {
    mkdirSync(join(folder, name));
    for (const program of programs) {
      const [target = ''] = spawnSync('which', [program], { encoding: 'utf8' }).stdout.split('\n');
      const isSilent = name === 'fontless' || !target;
      symlinkSync(isSilent ? '/bin/true' : target, join(folder, name, program));
    }
  }
  mkdirSync(join(folder, 'viewer'));
  writeFileSync(join(folder, 'viewer', 'fc-list'), FONT_OF_VIEWERS, { mode: 0o755 });
});

afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Has all letters of Chinese and Japanese, but of Korean only three. */
const FONT_OF_VIEWERS = `#!/bin/sh
for letter in \${1#:charset=}; do
  case $letter in
    ac00 | d7a[23]) ;;
    a[cdef]* | [bc]* | d[0-7]*) exit ;;
  esac
done
echo DroidSansFallbackFull.ttf
`;

const chrome =
  "Tavio needs Google Chrome: Ubuntu's own Chromium can't write where Tavio keeps its data.\n";
const command = 'Tavio needs more packages. This installs them: sudo apt-get install';
const list = "Tavio needs these packages, which your system's package manager has:";

it.each([
  [['engine', 'media'], 'started --hidden a b\n', ''],
  [['engine', 'debian'], 'started --hidden a b\n', `${command} ffmpeg\n`],
  [['media', 'debian'], '', `${command} chromium\n`],
  [
    ['media', 'debian', 'fontless'],
    '',
    `${command} chromium fonts-noto-color-emoji fonts-noto-cjk\n`,
  ],
  [['media', 'debian', 'viewer'], '', `${command} chromium fonts-noto-cjk\n`],
  [['debian'], '', `${command} chromium ffmpeg\n`],
  [[], '', `${list} chromium ffmpeg\n`],
  [['engine', 'media', 'debian', 'ubuntu'], 'started --hidden a b\n', ''],
  [['media', 'debian', 'ubuntu'], '', chrome],
  [['debian', 'ubuntu'], '', `${command} ffmpeg\n${chrome}`],
])('with %j it prints %j and %j', (folders, output, complaint) => {
  const path = ['system', ...folders].map((name) => join(folder, name)).join(delimiter);
  const run = spawnSync(join(folder, 'tavio'), ['--hidden', 'a b'], {
    env: { PATH: path, SYSTEM: folders.includes('ubuntu') ? join(folder, 'ubuntu') : '/dev/null' },
    encoding: 'utf8',
  });
  expect(run.stdout).toBe(output);
  expect(run.stderr).toBe(complaint);
  expect(run.status).toBe(output ? 0 : 1);
});
