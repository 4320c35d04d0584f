import { generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto';
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { findCheckout } from '../checkout';

/** Certificate and private key lie in one file, so that nobody ever finds one without the other. */
const CERTIFICATE_FILE = join(findCheckout(), '.local', 'service.pem');

/** What others need in order to trust this checkout's service: the file without its key. */
export function readCertificate(): string {
  return toPem('CERTIFICATE', new X509Certificate(readFileSync(CERTIFICATE_FILE)).raw);
}

/** Makes the certificate at the first start; answers the PEM text that holds it and its key. */
export function ensureCertificate(): string {
  if (!existsSync(CERTIFICATE_FILE)) {
    mkdirSync(dirname(CERTIFICATE_FILE), { recursive: true });
    const draft = `${CERTIFICATE_FILE}.${process.pid}`;
    writeFileSync(draft, makeCertificate(), { mode: 0o600 });
    try {
      // Services that start at the same moment must agree on one certificate: the first link wins.
      linkSync(draft, CERTIFICATE_FILE);
    } catch (failure) {
      if ((failure as NodeJS.ErrnoException).code !== 'EEXIST') throw failure;
    } finally {
      rmSync(draft, { force: true });
    }
  }
  return readFileSync(CERTIFICATE_FILE, 'utf8');
}

const OBJECT_IDS = {
  ecdsaWithSha256: '2a8648ce3d040302',
  commonName: '550403',
  subjectAltName: '551d11',
};

function makeCertificate(): string {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  const algorithm = sequence(objectId(OBJECT_IDS.ecdsaWithSha256));
  const name = sequence(
    der(
      0x31,
      sequence(objectId(OBJECT_IDS.commonName), der(0x0c, Buffer.from('Tavio local service'))),
    ),
  );
  const hosts = sequence(
    der(0x82, Buffer.from('localhost')),
    der(0x87, Buffer.from([127, 0, 0, 1])),
  );
  const content = sequence(
    der(0xa0, der(0x02, Buffer.from([2]))), // version 3
    der(0x02, Buffer.from([1]), randomBytes(15)),
    algorithm,
    name,
    sequence(der(0x17, Buffer.from('200101000000Z')), der(0x17, Buffer.from('491231235959Z'))),
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
    der(0xa3, sequence(sequence(objectId(OBJECT_IDS.subjectAltName), der(0x04, hosts)))),
  );
  const signature = sign('sha256', content, privateKey);
  const certificate = sequence(content, algorithm, der(0x03, Buffer.from([0]), signature));
  return (
    toPem('CERTIFICATE', certificate) +
    privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()
  );
}

/** One value of the DER encoding, in which certificates are written. */
function der(tag: number, ...contents: Uint8Array[]): Buffer {
  const content = Buffer.concat(contents);
  const size = content.length;
  const length =
    size < 0x80 ? [size] : size < 0x100 ? [0x81, size] : [0x82, size >> 8, size & 0xff];
  return Buffer.concat([Buffer.from([tag, ...length]), content]);
}

function sequence(...contents: Uint8Array[]): Buffer {
  return der(0x30, ...contents);
}

function objectId(hex: string): Buffer {
  return der(0x06, Buffer.from(hex, 'hex'));
}

function toPem(label: string, bytes: Uint8Array): string {
  const lines = Buffer.from(bytes)
    .toString('base64')
    .match(/.{1,64}/g);
  return `-----BEGIN ${label}-----\n${lines?.join('\n')}\n-----END ${label}-----\n`;
}
