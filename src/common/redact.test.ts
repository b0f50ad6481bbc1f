import { expect, test } from 'vitest';
import { maskSecrets, textForOthers } from './redact';

test.each([
  ['https://a.test/x?key=HIDDEN&size=2', 'size=2'],
  ['https://a.test/x?X-Tos-Credential=HIDDEN&X-Tos-Expires=60&X-Tos-Signature=HIDDEN', 'Expires=60'],
  ['https://a.test/x?design=plain&q-signature=HIDDEN&x-cos-security-token=HIDDEN', 'design=plain'],
  [
    '{"TmpSecretKey":"HIDDEN","secretAccessKey":"HIDDEN","sessionToken":"HIDDEN","bucket":"b"}',
    '"bucket":"b"',
  ],
  ['Cookie: a=HIDDEN; session=HIDDEN\nHost: a.test', 'Host: a.test'],
  ['Authorization: Basic HIDDEN', 'Authorization'],
  ['{"password":"HIDDEN words \\"HIDDEN","size":1}', '"size":1'],
  [JSON.stringify({ body: JSON.stringify({ api_key: 'HIDDEN', refresh_token: 'HIDDEN', n: 1 }) }), 'n'],
  ['{"token":"HIDDEN","app_key":"HIDDEN","total_tokens":15}', '"total_tokens":15'],
  ['https://a.test/x?sig=HIDDEN&size=2', 'size=2'],
  ['ftp://user:HIDDEN@a.test/b', '@a.test/b'],
  ['AIzaHIDDENHIDDEN12 and AKIDHIDDENHIDDEN12 and ark-HIDDEN-1234567', 'and'],
  ['invalid token: the login has ended', 'the login has ended'],
])('%s loses its secrets, and nothing else', (text, kept) => {
  expect(maskSecrets(text)).not.toContain('HIDDEN');
  expect(maskSecrets(text)).toContain(kept);
});

test.each([
  [
    'HTTP 400: {"error":{"message":"refused"},"prompt":"给我太太的情书：亲爱的王芳","image":"https://x/a.png"}',
    'HTTP 400: …',
  ],
  ["EBUSY: locked, open 'C:\\\\Users\\\\张伟\\\\离婚协议 王芳.png'", "EBUSY: locked, open '<path>'"],
  [
    '用户 13800138000 wang@mail.test 的 https://x.test/王芳.png 已失效',
    '用户 <number> <mail> 的 <path> 已失效',
  ],
])('%j tells others only what went wrong', (text, told) => expect(textForOthers(text)).toBe(told));
