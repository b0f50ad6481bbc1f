import { expect, test } from 'vitest';
import { describeActiveKey, type KeyStatusInput } from './describeActiveKey';

const key = 'sk-0123456789abcd';
const parlo = {
  provider: 'parlo',
  parloSavedTokenId: '7',
  parloTokenList: [{ id: 7, key: '', name: '工作室' }],
};

test.each<[KeyStatusInput, string]>([
  [parlo, '未配置'],
  [{ ...parlo, parloApiKey: key }, '工作室'],
  [{ ...parlo, parloApiKey: key, parloKeySource: 'manual' }, '****abcd'],
  [{ provider: 'tavrel', tavrelApiKey: key, tavrelTokenList: [{ key: key.slice(3), name: '通用' }] }, '通用'],
  [{ provider: 'alibaba', alibabaApiKey: 'abcd' }, '****'],
  [{ provider: 'jimeng', parloApiKey: key }, '未配置'],
])('%j is described as %s', (input, text) => expect(describeActiveKey(input)).toBe(text));
