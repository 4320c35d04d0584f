import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ensureCertificate, readCertificate } from '../service/http';
import { trustedCertificates } from './trustedCertificates';

let folder: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-certificates-'));
});

afterAll(() => rmSync(folder, { recursive: true }));

it('trusts the local service beside what the computer trusts already', () => {
  const [own, company] = [join(folder, 'service.pem'), join(folder, 'company.pem')];
  writeFileSync(company, 'company\n');
  expect(trustedCertificates(folder, company)).toBe(company);
  writeFileSync(own, ensureCertificate());
  expect(trustedCertificates(folder)).toBe(own);
  expect(trustedCertificates(folder, join(folder, 'gone.pem'))).toBe(own);
  // Without the service's key.
  const both = readFileSync(trustedCertificates(folder, company) ?? '', 'utf8');
  expect(both).toBe(`${readCertificate()}company\n`);
});
