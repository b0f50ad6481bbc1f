import { expect, test } from 'vitest';
import { maskSecrets } from './redact';

test.each([
  ['https://a.test/x?key=HIDDEN&size=2', 'size=2'],
  ['https://a.test/x?X-Tos-Credential=HIDDEN&X-Tos-Expires=60&X-Tos-Signature=HIDDEN', 'Expires=60'],
  ['https://a.test/x?design=plain&q-signature=HIDDEN&x-cos-security-token=HIDDEN', 'design=plain'],
  [
    '{"TmpSecretKey":"HIDDEN","secretAccessKey":"HIDDEN","sessionToken":"HIDDEN","bucket":"b"}',
    '"bucket":"b"',
  ],
])('%s loses its secrets, and nothing else', (text, kept) => {
  expect(maskSecrets(text)).not.toContain('HIDDEN');
  expect(maskSecrets(text)).toContain(kept);
});
