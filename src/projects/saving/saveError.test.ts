/*
 * Checks that a quota error keeps its full explanation when described, while other failures get a
 * short prefix and `undefined` a fallback text.
 */
import { expect, test } from 'vitest';
import { describeSaveFailure, toProjectSaveError } from './saveError';

test('a save that failed is told once, with a reason', () => {
  const full = toProjectSaveError(new DOMException('', 'QuotaExceededError'), () => 2048, 3);
  expect([full, new Error('EIO'), undefined].map(describeSaveFailure)).toEqual([
    '项目保存失败：项目数据过大或浏览器存储空间不足。已尝试转存 3 个内嵌媒体，当前估算大小 2 KB。原始错误：QuotaExceededError',
    '保存失败：EIO',
    '保存失败：未知错误',
  ]);
});
