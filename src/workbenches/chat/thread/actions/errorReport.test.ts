import { expect, test } from 'vitest';
import { buildChatErrorReport } from './errorReport';

test('a report has a section for all that is known, and never a key', () => {
  expect(buildChatErrorReport({})).toBe('');
  expect(buildChatErrorReport({ rawError: 'upstream closed', timestamp: 0 })).toBe(
    '【原始错误】\nupstream closed',
  );
  const report = buildChatErrorReport({
    friendlyMessage: ' 请稍后重试 ',
    rawError: 'Bearer sk-abcdefghijklmnopqrstuvwxyz0123456789',
    timestamp: new Date(2026, 0, 2, 3, 4, 5).getTime(),
    userId: 0,
    keepRaw: true,
  });
  expect(report).toMatch(/^【错误提示】\n请稍后重试\n\n【原始错误】\n/);
  expect(report).toContain('【发生时间】\n2026-01-02 03:04:05\n\n【用户 ID】\n0');
  expect(report).not.toContain('abcdefghijklmnop');
});
