import { X509Certificate } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * The file of those that Node.js trusts besides the known authorities: the one that the local service made
 * for itself, and, behind a company's proxy, those that the person's own variable names. There is room for
 * one file only.
 */
export function trustedCertificates(localFolder: string, given?: string): string | undefined {
  const own = join(localFolder, 'service.pem');
  if (!existsSync(own)) return given;
  if (!given || !existsSync(given)) return own;
  const both = join(localFolder, 'trusted.pem');
  // The service's own file also holds its key, which is nobody else's business.
  const certificate = new X509Certificate(readFileSync(own)).toString();
  writeFileSync(both, certificate + readFileSync(given, 'utf8'));
  return both;
}
