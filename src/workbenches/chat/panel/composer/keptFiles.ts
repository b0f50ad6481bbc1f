import { createLog } from '@/common/log';
import { readAccountId } from '@/platform/identity';
import { getChatFilesDB } from '@/storage/collections/databases';
import { useComposer } from './composerStore';
import { addComposerFiles } from './files';

const log = createLog('chat');

async function store(files: File[]): Promise<void> {
  const database = await getChatFilesDB();
  await database.put('files', { id: readAccountId(), files });
}

let isKeeping = false;

/** The next question's files outlive the page, as its text does. */
export async function keepComposerFiles(): Promise<void> {
  if (isKeeping) return;
  isKeeping = true;
  try {
    const kept = (await getChatFilesDB()).get('files', readAccountId());
    useComposer.subscribe(({ files }, before) => {
      if (files !== before.files)
        store(files.map(({ file }) => file)).catch(error => log.warn('未发送的附件没有存下', error));
    });
    // No model judges them again: one took them before, and the chat's may not be known yet.
    addComposerFiles((await kept)?.files ?? [], '');
  } catch (error) {
    log.warn('未发送的附件没有读出', error);
  }
}
