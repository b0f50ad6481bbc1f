import { expect, test } from 'vitest';
import { withFileExtension } from './fileName';
import { extensionOf } from './mediaTypes';

test.each([
  ['D:\\#素材\\Tavrel\\a.PNG', 'png'],
  ['录音 #2.m4a', 'm4a'],
  ['为什么?.mp4', 'mp4'],
  ['https://cdn.example/a.png?sign=x.y#z.w', 'png'],
  ['asset:///D:/%23素材/a.png', 'png'],
  ['.hidden', ''],
])('the extension of %s', (path, extension) => expect(extensionOf(path)).toBe(extension));

test.each([
  ['海报.v2', 'png', '海报.v2.png'],
  ['主图2.0', 'png', '主图2.0.png'],
  ['猫.jpeg', 'jpg', '猫.jpeg'],
  ['logo.svg', 'png', 'logo.png'],
  ['clip.mov', 'mp4', 'clip.mov'],
  ['海报.png', 'mp4', '海报.mp4'],
  ['海报.png', 'bin', '海报.png'],
  ['第 #2 版.png', undefined, '第 #2 版.png'],
])('%s as %s is saved as %s', (name, extension, saved) =>
  expect(withFileExtension(name, extension)).toBe(saved),
);
