import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ChatMessage } from '@/storage/conversations/records';
import { emptyChat, showConversations, useChatController } from '../conversation/chatStore';
import { ChatThreadView } from './ChatThreadView';

const resent = vi.hoisted(() => vi.fn(async () => true));
vi.mock('../conversation/messageActions', async original => ({
  ...(await original<typeof import('../conversation/messageActions')>()),
  resendMessage: resent,
}));

beforeEach(() => useChatController.setState(emptyChat()));

function say(...messages: Pick<ChatMessage, 'role' | 'content'>[]) {
  const thread = messages.map((message, index) => ({ id: `m${index}`, timestamp: Date.now(), ...message }));
  const conversation = { id: 'c', title: '', createdAt: 1, updatedAt: 1, assistantId: null };
  showConversations({
    conversations: [{ ...conversation, messages: thread }],
    currentConversationId: conversation.id,
  });
}
const shown = () => useChatController.getState().currentMessages.map(({ content }) => content);

test('a hostile answer loads and runs nothing; a picture comes when the user asks for it', async () => {
  const picture = 'https://outside.test/steal.png?said=secret';
  say({
    role: 'assistant',
    content: `![图](${picture})\n\n<img src="https://outside.test/b.gif"><iframe src="https://outside.test/"></iframe>\n\n[点](javascript:alert(1)) [网](https://example.com/)`,
  });
  await render(<ChatThreadView />);
  await expect.element(page.getByText('<iframe', { exact: false })).toBeVisible();
  const log = page.getByRole('log').element();
  expect(log.querySelectorAll('img, iframe, script')).toHaveLength(0);
  expect([...log.querySelectorAll('a')].map(({ href }) => href)).toEqual(['https://example.com/']);
  await page.getByRole('button', { name: '图', exact: true }).click();
  expect(log.querySelector('img')?.src).toBe(picture);
});

test('a shot list shows as it was meant', async () => {
  const table = '| 镜 | 运镜 |\n| - | - |\n| 1 | 推近<br>再拉远 |';
  say({
    role: 'assistant',
    content: `**注意：**每镜 3~5 秒，共 2~3 镜，~~不要~~字幕，24瓶*6盒*10箱，第*1*名\n\n${table}`,
  });
  await render(<ChatThreadView />);
  await expect.element(page.getByText('注意：')).toHaveProperty('tagName', 'STRONG');
  const log = page.getByRole('log').element();
  expect([...log.querySelectorAll('del')].map(({ textContent }) => textContent)).toEqual(['不要']);
  expect(log.textContent).toContain('每镜 3~5 秒，共 2~3 镜');
  expect(log.querySelector('td:last-child br')).not.toBeNull();
  expect(log.textContent?.split('24瓶*6盒*10箱，第1名').join()).not.toMatch(/[<*]/);
});

test('a question without an answer offers to ask again, unless one is on its way', async () => {
  const retry = page.getByRole('button', { name: '重试' });
  say({ role: 'user', content: '问' });
  await render(<ChatThreadView />);
  await expect.element(retry).toBeVisible();
  useChatController.setState({ reply: { key: 'reply', since: Date.now() } });
  await expect.element(retry).not.toBeInTheDocument();
});

test('what nests too deeply shows as plain text, and the answers beside it stay as they are', async () => {
  say({ role: 'assistant', content: `${'>'.repeat(2000)} 深处` }, { role: 'assistant', content: '**重点**' });
  await render(<ChatThreadView />);
  await expect.element(page.getByText('深处')).toBeVisible();
  await expect.element(page.getByText('重点')).toHaveProperty('tagName', 'STRONG');
});

test('while a word is composed, Enter and Escape belong to the input method', async () => {
  const closeDrawer = vi.fn();
  say({ role: 'user', content: '原来的问题' });
  await render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for the drawer
    <div onKeyDown={closeDrawer}>
      <ChatThreadView />
    </div>,
  );
  await page.getByRole('button', { name: '编辑重发' }).click();
  const field = page.getByRole('textbox', { name: '编辑消息' });
  await expect.element(field).toHaveFocus();
  for (const key of ['Enter', 'Escape']) {
    field.element().dispatchEvent(new KeyboardEvent('keydown', { key, isComposing: true, bubbles: true }));
  }
  await expect.element(field).toBeVisible();
  expect(resent).not.toHaveBeenCalled();

  closeDrawer.mockClear();
  await userEvent.keyboard('{Escape}');
  await expect.element(field).not.toBeInTheDocument();
  expect(closeDrawer).not.toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  expect(closeDrawer).toHaveBeenCalledOnce();

  await page.getByRole('button', { name: '编辑重发' }).click();
  await field.fill('另一个问题');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(resent).toHaveBeenCalledWith('m0', '另一个问题'), 10_000);
  await expect.element(field).not.toBeInTheDocument();
});

test('two messages deleted at once are the two that were meant', async () => {
  say(...['一', '二', '三', '四'].map(content => ({ role: 'user' as const, content })));
  await render(<ChatThreadView />);
  const deletions = page.getByRole('button', { name: '删除' });
  await expect.element(deletions.nth(3)).toBeInTheDocument();
  const [, second, third] = deletions.elements() as HTMLElement[];
  second?.click();
  third?.click();
  await expect.poll(shown).toEqual(['一', '四']);
});
