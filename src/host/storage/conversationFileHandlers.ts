/*
 * Keeps each conversation as a JSON file of its own and registers the channels that save, read,
 * delete and list them. Saving, reading and deleting find the file through `pathOf`; listing keeps
 * no index and reads every file anew.
 */
import { join } from 'node:path';
import { mapWithLimit } from '@/common/async';
import { describeConversation } from '@/common/describeConversation';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { fileNameForId } from './fileNames';
import { listJsonFiles, readTextFile, removeTextFile, reportingTo, writeTextFile } from './textFiles';

const log = createLog('Conversation');

const reporting = reportingTo(log);

/** The page's chat conversations, one file each in the user-data folder. */
export function registerConversationFileHandlers(
  channels: ChannelRegistry,
  { paths }: Pick<HostServices, 'paths'>,
): void {
  const folder = join(paths.userData, 'conversations');
  // "abc" names its file as it is, while "Abc" becomes "abc~" and 16 hash digits, so the two don't
  // overwrite each other where case is ignored.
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
    const described = await mapWithLimit(await listJsonFiles(folder), 16, async file => {
      // An unreadable file counts as empty text, so it can't make the whole list fail.
      const entry = describeConversation(file.id, await readTextFile(file.path).catch(() => ''), file);
      if (!entry) log.warn('解析对话文件失败:', file.id);
      // `flat()` below drops the empty array.
      return entry ?? [];
    });
    return { conversations: described.flat().sort((a, b) => b.updatedAt - a.updatedAt) };
  }, reporting('获取列表失败:'));
  // The empty list stays in the answer when a failed result brings no `conversations`.
  channels.handle('getAllConversations', async () => ({ conversations: [], ...(await list()) }));
  log.info('对话文件存储系统已加载');
}
