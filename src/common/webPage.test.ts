import { expect, test } from 'vitest';
import { refuseForeignDocument } from './webPage';

const passes = (content: string | Uint8Array<ArrayBuffer>) =>
  refuseForeignDocument(new Blob([content])).then(
    () => true,
    () => false,
  );

test('only media come from the addresses of a project, not what a service at home answers', async () => {
  const svg = '<?xml version="1.0"?>\n<!-- by hand -->\n<svg xmlns="x"/>';
  const media = [
    svg,
    Uint8Array.of(0x89, 80, 78, 71, 13, 10, 26, 10, 0, 0),
    'ID3\x04\0\0',
    '\0\0\0 ftypisom',
    'RIFF\x24\0',
  ];
  const others = [
    '<!doctype html>',
    '{"a":1}',
    '<config/>',
    'user: admin\npassword: x',
    '%PDF-1.7\0',
    'PK\x03\x04\0',
    '',
  ];
  expect(await Promise.all(media.map(passes))).toEqual(media.map(() => true));
  expect(await Promise.all(others.map(passes))).toEqual(others.map(() => false));
});
