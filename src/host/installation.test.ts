import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { readInstallation } from './installation';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-installation-'));
afterAll(() => rmSync(folder, { recursive: true }));

const complete = {
  accountSite: 'https://site.example/',
  productGateway: 'https://api.example',
  makerGateway: 'https://gateway.example',
  arkBase: 'https://ark.example/api/v3',
  geminiBase: 'https://gemini.example',
  adminSite: 'https://admin.example',
  adminSigningSecret: 'secret',
  arkAssets: 'ark.example',
  overseasTosDomain: 'tos.example',
};

test('without a configuration there is no installation', () => {
  expect(readInstallation(folder, {})).toBeUndefined();
});

test('half a configuration is refused, with the names of what lacks', () => {
  expect(() => readInstallation(folder, { TAVREL_ACCOUNT_SITE: 'https://site.example' })).toThrow(
    'adminSite',
  );
});

test('the environment stands over the file', () => {
  const file = join(folder, 'installation.json');
  // Older editors of Windows put a mark in front.
  writeFileSync(file, `\ufeff${JSON.stringify(complete)}`);
  const installation = readInstallation(folder, { TAVREL_ADMIN_SITE: 'https://other.example' });
  expect(installation).toMatchObject({
    accountSite: 'https://site.example',
    adminSite: 'https://other.example',
    serviceDomain: '',
  });
  rmSync(file);
});
