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

/** Reads an account's stored files, and those attached before anybody had logged in, which become the account's own. */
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
  // Logging out changes nothing, so that the same account finds everything as it was.
  if (id === owner || (owner && !id)) return;
  // Files that are still being read belong to the previous account.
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
    // Added without a model's check: one accepted these files before, and the chat's may not be known yet.
    const [own, first] = await taken;
    addComposerFiles(holdsFirst ? own : [...first, ...own], '');
  } catch (error) {
    log.warn('未发送的附件没有读出', error);
  }
}

let following = Promise.resolve();

/** Keeps the next question's files through a reload, as its text. Each account has its own. */
export function keepComposerFiles(): Promise<void> {
  following = following.then(followAccount);
  return following;
}

// The account may change while the chat is open.
useAuthState.subscribe(() => void keepComposerFiles());
