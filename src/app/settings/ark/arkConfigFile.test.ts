import { expect, test } from 'vitest';
import { parseArkConfigFile } from './arkConfigFile';

test.each([
  ['a: [', '不是合法 YAML/JSON'],
  ['- apiKey', '顶层必须是键值对象'],
  ['endpoint: x', '缺少 apiKey'],
  ['apiKey: k\nendpoint: ark.example/api/v3', '必须以 http:// 或 https:// 开头'],
  ['apiKey: k\ntos: 3', 'tos 字段必须是对象'],
  ['apiKey: k\ncontentModeration: "no"', '必须是 true/false'],
  ['apiKey: k\nunmoderatedModels: [a]', '「模型 ID → 接入点 ID」对象'],
  ['apiKey: k\nunmoderatedModels: {a: " "}', '关闭内容审核需要'],
])('refuses %j', (text, reason) => expect(() => parseArkConfigFile(text)).toThrow(reason));

test('reads JSON too, and tidies what it finds', () => {
  const file = {
    apiKey: 'k',
    endpoint: 'https://a.example/api/v3//',
    tos: { bucket: 'b' },
    unmoderatedModels: { ' m ': 'ep-1' },
  };
  expect(parseArkConfigFile(JSON.stringify(file))).toMatchObject({
    endpoint: 'https://a.example/api/v3',
    tos: { bucket: 'b', region: '' },
    contentModeration: false,
    unmoderatedModels: new Map([['m', 'ep-1']]),
  });
});
