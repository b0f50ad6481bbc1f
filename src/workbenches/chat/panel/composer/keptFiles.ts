import { useAuthState } from '@/account/authState';
import { createLog } from '@/common/log';
import { readAccountId } from '@/platform/identity';
import { getChatFilesDB } from '@/storage/collections/databases';
import type { PendingFile } from './composeMessage';
import { useComposer } from './composerStore';
import { addComposerFiles, filesAreRead } from './files';

const log = createLog('chat');

async function store(id: string, files: readonly PendingFile[]): Promise<void> {
  const database = await getChatFilesDB();
  await database.put('files', { id, files: files.map(({ file }) => file) });
}

/** An account's own files, and those that were attached before anybody had logged in: they are its own from then on. */
async function take(id: string): Promise<[own: File[], first: File[]]> {
  const { store: files } = (await getChatFilesDB()).transaction('files', 'readwrite');
  const own = (await files.get(id))?.files ?? [];
  const first = (id && (await files.get(''))?.files) || [];
  if (first.length > 0) {
    await files.put({ id, files: [...first, ...own] });
    await files.delete('');
  }
  return [own, first];
}

/** The account whose files the composer holds. */
let owner: string | undefined;
let stopKeeping = () => {};

async function followAccount(): Promise<void> {
  const id = readAccountId();
  // Whoever logs in again finds everything as it was.
  if (id === owner || (owner && !id)) return;
  // They belong to the account before.
  await filesAreRead();
  stopKeeping();
  if (owner) useComposer.setState({ files: [], mentions: [] });
  const holdsFirst = owner === '';
  owner = id;
  try {
    const taken = take(id);
    stopKeeping = useComposer.subscribe(({ files }, before) => {
      if (files !== before.files) store(id, files).catch(error => log.warn('未发送的附件没有存下', error));
    });
    // No model judges them again: one took them before, and the chat's may not be known yet.
    const [own, first] = await taken;
    addComposerFiles(holdsFirst ? own : [...first, ...own], '');
  } catch (error) {
    log.warn('未发送的附件没有读出', error);
  }
}

let following = Promise.resolve();

/** The next question's files outlive the page, as its text does. Another account has its own. */
export function keepComposerFiles(): Promise<void> {
  following = following.then(followAccount);
  return following;
}

// The chat may be open meanwhile.
useAuthState.subscribe(() => void keepComposerFiles());
