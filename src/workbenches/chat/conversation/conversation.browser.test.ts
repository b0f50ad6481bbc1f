import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { credentialNames } from '@/common/settings';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { drafts } from '@/kit/drafts';
import type { streamTextCompletion } from '@/models/text/streamTextCompletion';
import { markOutcomeUnknown } from '@/models/transport/deliveryOutcome';
import { inTheAir } from '@/orders/inTheAir';
import { saveCredential } from '@/platform/credentials';
import type { ChatAssistant, ChatConversation, ChatMessage } from '@/storage/conversations/records';
import { conversationManager } from '@/storage/services';
import { addPresetAssistant, updateAssistantSettings } from './assistants';
import { emptyChat, useChatController } from './chatStore';
import {
  clearConversation,
  deleteAssistantConversations,
  deleteConversation,
  loadConversations,
  newConversation,
  readConversationsAgain,
  renameConversation,
  selectAssistant,
  switchConversation,
} from './conversations';
import { deleteMessage, regenerateMessage, resendMessage } from './messageActions';
import { messageKey, rewordingOf } from './messageText';
import { presetAssistants } from './presetAssistants';
import { stopGeneration } from './replies/reply';
import { sendMessage } from './replies/sendMessage';
import { storedAssistants } from './storedSettings';

type Ask = typeof streamTextCompletion;

/** The questions that the gateway got, and how each is answered. */
const asked = vi.hoisted(
  () =>
    [] as {
      thread: Parameters<Ask>[0];
      signal: Parameters<Ask>[2];
      say(piece: string): void;
      end(hasBrokenOff?: boolean): void;
      fail(error: Error): void;
    }[],
);

vi.mock('@/models/text/streamTextCompletion', () => ({
  async streamTextCompletion(...[thread, { order }, signal, onPiece, onDone, onError]: Parameters<Ask>) {
    await order.leaves();
    return new Promise<void>(resolve => {
      signal?.addEventListener('abort', () => resolve());
      asked.push({
        thread,
        signal,
        say: onPiece,
        end(hasBrokenOff) {
          onDone('', hasBrokenOff);
          resolve();
        },
        fail(error) {
          onError(error);
          resolve();
        },
      });
    });
  },
}));

const files = new Map<string, string>();
const getAllConversations = vi.fn();
const stored = (id: string): ChatConversation => JSON.parse(files.get(id) ?? '{}');

beforeEach(() => {
  localStorage.clear();
  files.clear();
  asked.length = 0;
  getAllConversations.mockResolvedValue({ success: true, conversations: [] });
  readConversationsAgain();
  enterDesktop({
    saveConversationFile: async ({ conversationId, content }) => {
      files.set(conversationId, content);
      return { success: true, path: conversationId };
    },
    deleteConversationFile: async id => ({ success: files.delete(id) }),
    readConversationFile: async id => ({ success: true, data: files.get(id) ?? '' }),
    getAllConversations,
    saveAssetCache: async ({ extension }) => ({ success: true, path: `/assets/kept.${extension}` }),
  });
  void saveCredential(credentialNames.parloKey, 'sk-practice');
  useChatController.setState(emptyChat());
});
afterEach(() => stopGeneration());

const state = () => useChatController.getState();
const said = () => state().currentMessages.map(({ role, content }) => `${role}: ${content}`);
const keyAt = (index: number) => messageKey(state().currentMessages.at(index) as ChatMessage);
const nextQuestion = (count: number) => expect.poll(() => asked.length).toBe(count);

/** Asks, and hears the whole answer. */
async function converse(question: string, answer: string) {
  const count = asked.length + 1;
  const ended = sendMessage(question);
  await nextQuestion(count);
  asked.at(-1)?.say(answer);
  asked.at(-1)?.end();
  await ended;
}

test('a stopped reply keeps what has arrived, and the next question loses nothing to it', async () => {
  void sendMessage('第一问');
  await nextQuestion(1);
  asked[0]?.say('一半');
  await expect.poll(said).toEqual(['user: 第一问', 'assistant: 一半']);
  const [question] = state().currentMessages;
  expect(inTheAir.size).toBe(1);
  stopGeneration();
  await expect.poll(() => inTheAir.size).toBe(0);
  expect(asked[0]?.signal?.aborted).toBe(true);
  void sendMessage('第二问');
  await nextQuestion(2);
  asked[0]?.say('迟到');
  asked[0]?.end();
  asked[1]?.say('答案');
  asked[1]?.end();
  expect(said()).toEqual(['user: 第一问', 'assistant: 一半', 'user: 第二问', 'assistant: 答案']);
  expect(state().currentMessages[1]?.stopped).toBe(true);
  expect(state().currentMessages[0]).toBe(question);
  await expect.poll(() => stored(state().currentConversationId ?? '').messages?.length).toBe(4);
});

test('a question that was left before its answer began can be asked again', async () => {
  void sendMessage('问');
  await nextQuestion(1);
  const asking = state().currentConversationId ?? '';
  newConversation();
  await switchConversation({ id: asking });
  expect(said()).toEqual(['user: 问']);
  await regenerateMessage(keyAt(-1));
  await nextQuestion(2);
  asked[1]?.say('答');
  stopGeneration();
  expect(said()).toEqual(['user: 问', 'assistant: 答']);
});

test('a failure leaves a notice; trying again keeps the old answer until the new one begins', async () => {
  await converse('一', '旧答案');
  expect(await regenerateMessage(keyAt(-1))).toBe(true);
  await nextQuestion(2);
  expect(asked[1]?.thread.map(({ content }) => content)).toEqual(['一']);
  asked[1]?.fail(new Error('network gone'));
  await expect.poll(() => said().length).toBe(3);
  expect(state().currentMessages.at(-1)).toMatchObject({
    role: 'system',
    errorDetail: expect.stringContaining('network gone'),
  });

  await regenerateMessage(keyAt(-1));
  await nextQuestion(3);
  expect(said()).toEqual(['user: 一', 'assistant: 旧答案']);
  asked[2]?.say('新答案');
  asked[2]?.end();
  expect(said()).toEqual(['user: 一', 'assistant: 新答案']);
});

test('a question whose answer got lost is asked again only by who knows that it may have been charged', async () => {
  const questions: string[] = [];
  const stop = answerQuestions(({ options, settle }) => {
    settle(questions.push(options.message) === 1 ? 'cancel' : 'confirm');
  });
  void sendMessage('一');
  await nextQuestion(1);
  asked[0]?.fail(markOutcomeUnknown(new Error('socket hang up')));
  await expect.poll(() => said().length).toBe(2);
  expect(await regenerateMessage(keyAt(-1))).toBe(false);
  expect(await regenerateMessage(keyAt(-1))).toBe(true);
  await nextQuestion(2);
  stop();
  expect(questions).toEqual([expect.stringContaining('可能已经扣费'), expect.any(String)]);
});

test('what another tab has said meanwhile stays, and an answer that breaks off says so', async () => {
  const otherTab = new BroadcastChannel('orvex_chat');
  await converse('一', '甲');
  void sendMessage('二');
  await nextQuestion(2);
  const conversation = structuredClone(state().conversations[0]) as ChatConversation;
  const elsewhere = { id: 'other', role: 'user' as const, content: '三', timestamp: Date.now() + 1000 };
  conversation.messages = [...conversation.messages.slice(0, 2), elsewhere];
  otherTab.postMessage({ saved: conversation });
  await expect.poll(said).toContain('user: 三');
  asked[1]?.say('乙的一半');
  asked[1]?.end(true);
  otherTab.close();
  expect(said().slice(0, 5)).toEqual([
    'user: 一',
    'assistant: 甲',
    'user: 二',
    'assistant: 乙的一半',
    'user: 三',
  ]);
  expect(said().at(-1)).toContain('可能不完整');
});

test('of two questions without an answer, the first isn’t repeated before the user gives up the second', async () => {
  let questions = 0;
  const stop = answerQuestions(({ settle }) => {
    questions++;
    settle('cancel');
  });
  for (const [at, question] of ['一', '二'].entries()) {
    void sendMessage(question);
    await nextQuestion(at + 1);
    asked[at]?.fail(new Error('network gone'));
    await expect.poll(() => said().length).toBe(2 * (at + 1));
  }
  expect([await regenerateMessage(keyAt(1)), questions]).toEqual([false, 1]);
  expect([await regenerateMessage(keyAt(3)), questions]).toEqual([true, 1]);
  await nextQuestion(3);
  stop();
});

test('an edited question asks before later messages go', async () => {
  const answers: ('cancel' | 'confirm')[] = ['cancel', 'confirm'];
  let questions = 0;
  const stop = answerQuestions(({ settle }) => settle(answers[questions++] ?? 'cancel'));
  await converse('一', '甲');
  await converse('二', '乙');
  expect([await resendMessage(keyAt(0), '改'), said()[0]]).toEqual([false, 'user: 一']);
  expect(await resendMessage(keyAt(0), '改')).toBe(true);
  await nextQuestion(3);
  asked[2]?.fail(new Error('no balance'));
  await expect.poll(() => said().length).toBe(5);
  // Its old answer stands below its old words, and the new ones wait in its editor.
  await expect.poll(() => said()[0]).toBe('user: 一');
  expect(drafts.read(rewordingOf(keyAt(0)), '')).toBe('改');
  // The notice stands below the second question, and is about the first.
  answers.push('confirm');
  expect(await regenerateMessage(keyAt(-1))).toBe(true);
  await nextQuestion(4);
  expect(asked[3]?.thread.map(({ content }) => content)).toEqual(['改']);
  asked[3]?.say('丙');
  asked[3]?.end();
  stop();
  expect(said()).toEqual(['user: 改', 'assistant: 丙']);
  deleteMessage(keyAt(1));
  expect(said()).toEqual(['user: 改']);
});

test('conversations belong to their assistant, keep a title that was typed, and end where they are left', async () => {
  const [coder, translator] = presetAssistants;
  if (!coder || !translator) throw new Error('no presets');
  await converse('问', '答');
  const first = state().currentConversationId ?? '';
  expect(state().conversations[0]?.title).toBe('问...');
  deleteMessage(keyAt(0));
  expect(state().conversations[0]?.title).toBe('问...');
  renameConversation(first, '我的标题');
  await converse('再问', '再答');
  expect(state().conversations[0]?.title).toBe('我的标题');

  await addPresetAssistant(coder);
  updateAssistantSettings(500, 1);
  // After a restart no assistant is chosen, and answers are as long as without one.
  expect(emptyChat().currentMaxTokens).toBe(32_000);
  await addPresetAssistant(translator);
  await selectAssistant(coder);
  expect(state().conversations.map(({ assistantId }) => assistantId)).toEqual([
    translator.id,
    coder.id,
    null,
  ]);
  expect([state().currentAssistant?.name, state().currentMaxTokens]).toEqual(['编程专家', 32_000]);

  void sendMessage('写代码');
  await nextQuestion(3);
  asked[2]?.say('半段代码');
  const coding = state().currentConversationId ?? '';
  switchConversation({ id: first });
  expect([asked[2]?.signal?.aborted, said().length, state().currentAssistant]).toEqual([true, 3, null]);
  switchConversation({ id: coding });
  expect(said()).toEqual(['user: 写代码', 'assistant: 半段代码']);

  await deleteConversation(coding);
  expect([said(), state().currentAssistant?.id]).toEqual([[], coder.id]);
  clearConversation();
  newConversation();
  expect(state().currentConversationId).toBeNull();
});

test('an assistant takes all its conversations along, also those of earlier versions, which name it only in its copy', async () => {
  const [assistant] = presetAssistants;
  if (!assistant) throw new Error('no presets');
  const old = { id: 'old', title: '旧', createdAt: 1, updatedAt: 1, assistant };
  files.set(old.id, JSON.stringify({ ...old, messages: [] }));
  getAllConversations.mockResolvedValueOnce({ success: true, conversations: [old] });
  await deleteAssistantConversations(assistant.id);
  expect([state().conversations, files.size]).toEqual([[], 0]);
});

test('how long an answer may be is set for an assistant as it is stored now', async () => {
  const own = { ...(presetAssistants[0] as ChatAssistant), id: 'custom-1', isCustom: true };
  storedAssistants.write([own]);
  await selectAssistant(own);
  // In another tab.
  storedAssistants.write([{ ...own, systemPrompt: '新的设定' }]);
  updateAssistantSettings(500, 1);
  const settings = { maxTokens: 500, temperature: 1 };
  expect(storedAssistants.read()).toEqual([{ ...own, systemPrompt: '新的设定', settings }]);
});

test('conversations that could not be read are read with the next try, and an assistant goes on with its last one today', async () => {
  const [coder = null] = presetAssistants;
  const old = { id: 'old', title: '旧', createdAt: 1, updatedAt: 1, assistantId: coder?.id ?? null };
  const messages = [{ id: 'm', role: 'user' as const, content: '问', timestamp: 1 }];
  const other = { ...old, id: 'other', updatedAt: 0 };
  const third = { ...other, id: 'third' };
  for (const conversation of [old, other, third])
    files.set(conversation.id, JSON.stringify({ ...conversation, messages }));
  getAllConversations.mockResolvedValueOnce({ success: false, error: 'busy', conversations: [] });
  await loadConversations();
  expect(state().listing).toBe('failed');
  getAllConversations.mockResolvedValueOnce({ success: true, conversations: [old, other, third] });
  await selectAssistant(coder);
  expect(state()).toMatchObject({ listing: 'read', currentConversationId: 'old' });
  expect(state().conversations[0]?.updatedAt).toBeGreaterThan(1);

  // Only what is opened has been read; a new name keeps the rest.
  expect(state().conversations[1]).toEqual(other);
  renameConversation('other', '新名');
  await expect.poll(() => state().conversations[1]?.messages).toEqual(messages);
  await conversationManager.flushConversations();
  expect(stored('other')).toMatchObject({ title: '新名', messages });

  // A question that is quicker than the disk is answered where it was asked.
  const switching = switchConversation(third);
  void sendMessage('追问');
  await switching;
  expect(state().currentConversationId).toBe('old');
});

test("a question's files leave its conversation for the asset store, also when another one is open", async () => {
  const attachment = {
    type: 'file',
    fileType: 'document',
    name: 'a.pdf',
    url: 'data:application/pdf;base64,eA==',
  } as const;
  void sendMessage('看', attachment);
  const asking = state().currentConversationId ?? '';
  newConversation();
  await conversationManager.flushConversations();
  await expect.poll(() => stored(asking).messages?.[0]?.attachments?.[0]?.url).toMatch(/^asset:.*\.pdf$/);
});
