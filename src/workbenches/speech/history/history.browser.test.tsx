import { useRef } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { useSpacePlayback } from '../shell/useSpacePlayback';
import { ttsHistoryStore } from '../stores/ttsHistory';
import { HistoryPanel } from './HistoryPanel';

const add = (text: string, createdAt: number) =>
  ttsHistoryStore.add(
    {
      text,
      voiceName: 'Cherry',
      provider: 'qwen',
      seg: 'm',
      audioUrl: `/gone/${createdAt}.mp3`,
      page: 'speech',
    },
    createdAt,
  );

test('the history shows the speeches of its page by day, and says when a sound is gone', async () => {
  const dayMs = 86_400_000;
  await add('昨天说的', Date.now() - dayMs);
  await add('今天说的', Date.now());
  const { rerender } = await render(<HistoryPanel page="audio-gen" onApplied={() => {}} />);
  await expect.element(page.getByText('本页暂无生成记录')).toBeVisible();
  await rerender(
    <>
      <HistoryPanel page="speech" onApplied={() => {}} />
      <GlobalToastHost />
    </>,
  );
  const days = page.getByRole('region');
  await expect.element(days.nth(0)).toHaveAccessibleName('今天');
  await page.getByRole('button', { name: '昨天', exact: true }).click();
  await expect.element(page.getByText('昨天说的')).not.toBeInTheDocument();
  // The catalogue's name in place of the id.
  await expect.element(page.getByText(/芊悦|Cherry/)).toBeVisible();
  await page.getByRole('button', { name: '试听 今天说的' }).click();
  await expect.element(page.getByText(/音频已失效/)).toBeVisible();
  await page.getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem', { name: '删除' }).click();
  await expect.element(page.getByText('今天说的')).not.toBeInTheDocument();
  await page.getByRole('button', { name: '撤销' }).click();
  await expect.element(page.getByText('今天说的')).toBeVisible();
});

test('another account sees only what was made before speeches had an owner', async () => {
  const texts = () => ttsHistoryStore.list().map(({ text }) => text);
  const before = texts();
  writeSetting(settingsKeys.accountId, '7');
  await add('七号说的', 1);
  expect(texts()).toEqual([...before, '七号说的']);
  writeSetting(settingsKeys.accountId, '8');
  expect(texts()).toEqual(before);
  removeSetting(settingsKeys.accountId);
});

function Dialog() {
  const content = useRef<HTMLDivElement>(null);
  useSpacePlayback(content);
  return (
    <div role="dialog" tabIndex={-1}>
      <div ref={content}>
        <button type="button">清空</button>
        <div data-speech-result>
          <audio muted />
        </div>
      </div>
    </div>
  );
}

test('a blank plays the result, but leaves buttons their key', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  const { container } = await render(<Dialog />);
  container.querySelector('button')?.focus();
  await userEvent.keyboard(' ');
  expect(play).not.toHaveBeenCalled();
  container.querySelector<HTMLElement>('[role="dialog"]')?.focus();
  await userEvent.keyboard(' ');
  expect(play).toHaveBeenCalledOnce();
});

test('a history that can not be read is not called empty', async () => {
  const available = vi.spyOn(ttsHistoryStore, 'available', 'get').mockReturnValue(false);
  await render(<HistoryPanel page="voice-design" onApplied={() => {}} />);
  await expect.element(page.getByText('暂时无法读取配音记录')).toBeVisible();
  available.mockRestore();
});
