import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { errorMessage } from '@/common/errors';
import { streamTextCompletion } from '@/models/text/streamTextCompletion';
import type { OrderKind, OrderPayment } from '@/orders/records';
import { orderBook } from '@/orders/services';
import { joinPendingWrites } from '@/projects/leaving/pendingWrites';
import type { ChatMessage } from '@/storage/conversations/records';
import { fitThread } from '../attachments/fitThread';
import { chatAccess, currentChatModel, needsLogin } from '../chatModel';
import { changeMessages, findConversation, useChatController } from '../chatStore';
import { messageKey, rememberParts } from '../messageText';
import { saveConversation } from '../saving';
import { brokenOffNotice, buildChatErrorNotice, missingKeyNotice } from './notices';
import { createReplyText } from './replyText';

/** The interval at which a growing answer is stored: no more is lost when the page is killed. */
const saveEveryMs = 5000;

interface Running {
  /** Ends the reply and keeps the text that has arrived. */
  stop(): void;
}

/**
 * The order of a reply. It keeps no result: the text is in the conversation, and a repeated question is a new order.
 */
const replyOrder: OrderKind<never, true> = { name: 'chat.reply' };

/** Asks for prompts in marked code blocks, which the chat can hand to the console. */
const promptRule =
  '需要写生图、生视频等提示词时，把每一条单独放进语言标记为 prompt 的代码块（```prompt 标题），代码块里只写提示词本身，说明写在外面。';

let running: Running | undefined;

const withId = (message: Omit<ChatMessage, 'id'>): ChatMessage => ({ id: crypto.randomUUID(), ...message });

/**
 * Places a reply behind its question, where it replaces the earlier answer and all that followed. If the question was
 * deleted, the reply goes to the end.
 */
function placeReply(
  messages: ChatMessage[],
  { questionKey, replaced }: { questionKey: string; replaced: ReadonlySet<string> },
  reply: ChatMessage,
): ChatMessage[] {
  const place = messages.findLastIndex(({ id }) => id === reply.id);
  if (place >= 0) return messages.with(place, reply);
  const question = messages.findIndex(message => messageKey(message) === questionKey);
  if (question < 0) return [...messages, reply];
  // Another tab may have added messages to this conversation.
  const later = messages.slice(question + 1).filter(message => !replaced.has(messageKey(message)));
  return [...messages.slice(0, question + 1), reply, ...later];
}

/**
 * Has the chat's model answer a question. An older answer stays until the first piece of the new one arrives. Resolves
 * when the reply has ended, successfully or not. Does nothing while another reply is written.
 */
export async function answerQuestion(conversationId: string, questionKey: string): Promise<void> {
  if (running) return;
  const thread = findConversation(conversationId)?.messages ?? [];
  const place = thread.findIndex(message => messageKey(message) === questionKey);
  if (place < 0) return;
  const spot = { questionKey, replaced: new Set(thread.slice(place + 1).map(messageKey)) };
  // A new attempt removes the notices on earlier failures.
  changeMessages(conversationId, messages =>
    messages.filter(({ role }, index) => index < place || role !== 'system'),
  );

  const modelId = currentChatModel();
  const access = chatAccess(modelId);
  const addNotice = (notice: Omit<ChatMessage, 'id'>) =>
    changeMessages(conversationId, messages => [...messages, withId({ ...notice, questionKey })]);
  if (!access.apiKey) {
    if (needsLogin()) void askToLogIn('请先登录，再继续对话。');
    addNotice(missingKeyNotice(needsLogin()));
    return saveConversation(conversationId, { now: true });
  }

  const controller = new AbortController();
  const since = Date.now();
  const message = {
    id: crypto.randomUUID(),
    role: 'assistant' as const,
    content: '',
    timestamp: since,
    model: modelId,
  };
  const written = createReplyText();
  let savedLength = 0;
  let frame = 0;

  function show(state: Partial<ChatMessage> = {}) {
    cancelAnimationFrame(frame);
    frame = 0;
    const content = written.content();
    if (!content) return;
    const reply = { ...message, ...state, content };
    const parts = written.parts();
    if (parts) rememberParts(reply, parts);
    changeMessages(conversationId, messages => placeReply(messages, spot, reply));
  }
  async function save() {
    const { length } = written.content();
    if (length === savedLength) return;
    savedLength = length;
    show();
    await saveConversation(conversationId, { now: true });
  }
  function end({ stopped, error, hasBrokenOff }: { stopped?: true; error?: Error; hasBrokenOff?: boolean }) {
    if (running !== reply) return;
    running = undefined;
    for (const stop of stops) stop();
    show(stopped && { stopped });
    if (error) addNotice(buildChatErrorNotice(errorMessage(error), modelId));
    if (hasBrokenOff) addNotice(brokenOffNotice());
    useChatController.setState({ reply: undefined });
    void saveConversation(conversationId, { now: true });
  }
  const reply: Running = {
    stop() {
      controller.abort();
      end({ stopped: true });
    },
  };
  const timer = setInterval(() => void save(), saveEveryMs);
  const stops = [
    () => clearInterval(timer),
    joinPendingWrites(save),
    // The reply ends when another account logs in, which mustn't pay for it.
    useAuthState.subscribe(
      ({ currentUser }, before) => currentUser?.apiId !== before.currentUser?.apiId && reply.stop(),
    ),
  ];
  running = reply;
  useChatController.setState({ reply: { key: message.id, since } });

  const { currentAssistant, currentMaxTokens, currentTemperature } = useChatController.getState();
  const fitted = await fitThread(thread.slice(0, place + 1), modelId);
  if (running !== reply) return;
  async function send({ order }: Pick<OrderPayment, 'order'>) {
    await streamTextCompletion(
      fitted,
      {
        ...access,
        order,
        temperature: currentTemperature,
        maxTokens: currentMaxTokens,
        systemPrompt: [currentAssistant?.systemPrompt, promptRule].filter(Boolean).join('\n\n'),
      },
      controller.signal,
      piece => {
        written.add(piece);
        if (running === reply) frame ||= requestAnimationFrame(() => show());
      },
      (_, hasBrokenOff) => end({ hasBrokenOff }),
      error => end({ error }),
    );
    return true;
  }
  // A stopped reply ends its order itself, and nothing is left to fetch.
  await orderBook
    .during({ id: 'chat', part: message.id }, { isOwnKey: true }, run =>
      run.order(replyOrder, { wish: 'reply', send }),
    )
    .catch(error => end({ error }));
}

/** Ends the reply that is being written and keeps what has arrived. */
export const stopGeneration = (): void => running?.stop();
