import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { markIfUnknown } from '@/models/transport/deliveryOutcome';
import { describeSpeechFailure } from './describeSpeechFailure';
import { buildTtsFailureReport } from './failureReport';
import { SpeechErrorPanel } from './SpeechErrorPanel';

const retry = page.getByRole('button', { name: '重试' });

test('a hint is a line; a failure has ways on; advice that was read stays away', async () => {
  const { rerender } = await render(
    <SpeechErrorPanel failure={{ title: '请先选择音色' }} onRetry={() => {}} />,
  );
  await expect.element(page.getByRole('alert')).toHaveTextContent('请先选择音色');
  await expect.element(page.getByRole('button')).not.toBeInTheDocument();

  await rerender(<SpeechErrorPanel failure={{ title: '失败', raw: 'HTTP 500' }} onRetry={() => {}} />);
  await expect.element(retry).toBeVisible();

  const failure = { title: '文本过长', raw: 'HTTP 400', solution: '建议分段生成' };
  await rerender(<SpeechErrorPanel failure={failure} />);
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await rerender(<SpeechErrorPanel failure={null} />);
  await rerender(<SpeechErrorPanel failure={failure} />);
  await expect.element(page.getByText('建议分段生成')).not.toBeInTheDocument();
});

test('the report of a failure says what was ordered', () => {
  const error = markIfUnknown(new TypeError('Failed to fetch'));
  const failure = describeSpeechFailure(error, 'generate', {
    page: 'speech',
    action: 'generate',
    mode: 'instruct',
  });
  const report = buildTtsFailureReport({ failure, userId: 7, keyLabel: '' });
  expect(report).toContain('【功能】\n配音工具·语音合成\n\n【参数选择】\n模式：instruct');
  expect(report).toContain('【用户 ID】\n7');
});
