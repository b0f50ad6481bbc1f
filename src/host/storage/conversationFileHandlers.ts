import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { mapWithLimit } from '@/common/async';
import type { ConversationListEntry } from '@/common/bridge/projectFileApi';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { fileNameForId } from './fileNames';
import {
  listJsonFiles,
  readTextFile,
  removeTextFile,
  reportingTo,
  type TextFileEntry,
  writeTextFile,
} from './textFiles';

const log = createLog('Conversation');

const reporting = reportingTo(log);

interface Head {
  updatedAt?: number;
  createdAt?: number;
  title?: string;
  messages?: unknown[];
  messageCount?: number;
  assistantId?: string;
  assistant?: { id?: string };
}

const headSize = 2048;

/** The start of a conversation, as far as it can be read by itself: up to the first object that closes. */
function parseHead(text: string): Head {
  try {
    return JSON.parse(text.slice(0, text.indexOf('}') + 1));
  } catch {
    return {};
  }
}

async function readHead(path: string): Promise<Head> {
  const file = await open(path);
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(headSize), 0, headSize, 0);
    return parseHead(buffer.toString('utf8', 0, bytesRead));
  } finally {
    await file.close();
  }
}

/** What a file tells without being read in full; its own times stand in for what it doesn't. */
async function describeConversation(file: TextFileEntry): Promise<ConversationListEntry> {
  const head = await readHead(file.path).catch((): Head => ({}));
  return {
    id: file.id,
    updatedAt: head.updatedAt || file.modified,
    createdAt: head.createdAt || file.created,
    title: head.title || '未命名对话',
    messageCount: head.messages?.length || head.messageCount || 0,
    assistantId: head.assistantId || head.assistant?.id || null,
  };
}

/** The page's chat conversations, one file each in the user-data folder. */
export function registerConversationFileHandlers(
  channels: ChannelRegistry,
  { paths }: Pick<HostServices, 'paths'>,
): void {
  const folder = join(paths.userData, 'conversations');
  const pathOf = (id: string) => join(folder, `${fileNameForId(id)}.json`);

  channels.handle(
    'saveConversationFile',
    resultOf(async ({ conversationId, content }) => {
      const path = pathOf(conversationId);
      await writeTextFile(path, content);
      return { path };
    }, reporting('保存失败:')),
  );
  channels.handle(
    'readConversationFile',
    resultOf(async id => ({ data: await readTextFile(pathOf(id)) }), reporting('读取失败:')),
  );
  channels.handle(
    'deleteConversationFile',
    resultOf(id => removeTextFile(pathOf(id)), reporting('删除失败:')),
  );

  const list = resultOf(async () => {
    const conversations = await mapWithLimit(await listJsonFiles(folder), 16, describeConversation);
    return { conversations: conversations.sort((a, b) => b.updatedAt - a.updatedAt) };
  }, reporting('获取列表失败:'));
  channels.handle('getAllConversations', async () => ({ conversations: [], ...(await list()) }));
  log.info('对话文件存储系统已加载');
}
