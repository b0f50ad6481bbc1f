import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { createSerialQueue, withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { hideSecret } from '@/common/redact';
import { type CredentialName, credentialNames } from '@/common/settings';
import type { Caller, ChannelRegistry } from '../../channels';
import { hasCode } from '../../storage/collection/files';
import { replaceFile } from '../../storage/replaceFile';

const log = createLog('main');

interface CredentialStore {
  read(name: CredentialName): Promise<string | null>;
  save(name: CredentialName, value: string): Promise<void>;
  remove(name: CredentialName): Promise<void>;
}

interface TextStore {
  read(name: string): Promise<string | null>;
  save(name: string, value: string): Promise<void>;
  remove(name: string): Promise<void>;
}

const longestEntry = 1000;
const partsMark = 'tavrel-parts:';

/** Keeps long values in several entries: Windows takes no more than 1,280 characters in one. */
export function inParts(store: TextStore): CredentialStore {
  const partsOf = (value: string | null) =>
    value?.startsWith(partsMark) ? value.slice(partsMark.length).split(',') : [];
  async function replace(name: CredentialName, change: () => Promise<void>) {
    const earlier = partsOf(await store.read(name));
    await change();
    for (const part of earlier) await store.remove(part);
  }
  return {
    async read(name) {
      const value = await store.read(name);
      const parts = partsOf(value);
      if (parts.length === 0) return value;
      const texts = await Promise.all(parts.map(store.read));
      return texts.includes(null) ? null : texts.join('');
    },
    save: (name, value) =>
      replace(name, async () => {
        if (value.length <= longestEntry) return store.save(name, value);
        const texts = value.match(new RegExp(`[^]{1,${longestEntry}}`, 'gu')) ?? [];
        // Named anew each time: until the last step the earlier value stays whole.
        const id = randomUUID().slice(0, 8);
        const parts = texts.map((_, at) => `${name}.${id}.${at}`);
        for (const [at, part] of parts.entries()) await store.save(part, texts[at] ?? '');
        await store.save(name, partsMark + parts.join(','));
      }),
    remove: name => replace(name, () => store.remove(name)),
  };
}

/** The system's own store. On Linux the key ring of the kernel would lose everything when the machine restarts. */
async function systemStore(service: string): Promise<CredentialStore> {
  const { AsyncEntry } = await import('@napi-rs/keyring');
  const entry = (name: string) => new AsyncEntry(service, name, { linux: { store: 'secret-service' } });
  const store: TextStore = {
    read: async name => (await entry(name).getPassword()) ?? null,
    save: (name, value) => entry(name).setPassword(value),
    remove: async name => void (await entry(name).deleteCredential()),
  };
  return process.platform === 'win32' ? inParts(store) : store;
}

interface FileEntries {
  /** Null for one that was removed. */
  entries: Partial<Record<CredentialName, string | null>>;
  /** Written since removed entries are noted. */
  isComplete: boolean;
}

async function readEntries(file: string): Promise<FileEntries> {
  try {
    const { isComplete = false, ...entries } = JSON.parse(await readFile(file, 'utf8'));
    return { entries, isComplete };
  } catch (error) {
    // Entries that can't be read any more are lost; new ones must still find a place.
    if (error instanceof SyntaxError || hasCode(error, 'ENOENT')) return { entries: {}, isComplete: false };
    throw error;
  }
}

/** Keeps credentials in a file that only its user can read. */
export function fileStore(file: string): CredentialStore {
  const inTurn = createSerialQueue();
  const change = (name: CredentialName, value: string | null) =>
    inTurn(file, async () => {
      const { entries } = await readEntries(file);
      const content = JSON.stringify({ ...entries, [name]: value, isComplete: true });
      await mkdir(dirname(file), { recursive: true });
      // Always under one name: what a killed host has left there must not outlive the next logout.
      await replaceFile(file, temporary => writeFile(temporary, content, { mode: 0o600 }), `${file}.part`);
    });
  return {
    read: name => inTurn(file, async () => (await readEntries(file)).entries[name] ?? null),
    save: change,
    remove: name => change(name, null),
  };
}

const { cookies, gatewayKey, loginToken, systemToken } = credentialNames;
const ofOneLogin = [cookies, gatewayKey, loginToken, systemToken];

/**
 * While the system's store was locked, secrets went to the file. They are the newer ones, and move once the store
 * answers: two places would mix two logins, and keep one of them after a logout.
 */
export async function takeOverFile(file: string, store: CredentialStore): Promise<void> {
  const { entries, isComplete } = await readEntries(file);
  // Entries that earlier versions left may be long out of date, or logged out.
  if (isComplete) {
    const names = new Set(Object.keys(entries) as CredentialName[]);
    if (names.has(cookies)) for (const name of ofOneLogin) names.add(name);
    for (const name of names) {
      const value = entries[name];
      await (value ? store.save(name, value) : store.remove(name));
    }
  }
  for (const path of [file, `${file}.part`]) await rm(path, { force: true });
}

/** The user may have to unlock the store first. */
const unlockMs = 60_000;

/** The store of this machine, found by reading from it. `TAVREL_CREDENTIALS=file` goes without the system's. */
async function findStore(userData: string): Promise<CredentialStore> {
  const file = join(userData, 'credentials.json');
  if (process.env.TAVREL_CREDENTIALS !== 'file') {
    try {
      const store = await systemStore(`Tavrel ${userData}`);
      await withTimeout(store.read(cookies), unlockMs, 'it did not answer');
      await takeOverFile(file, store);
      return store;
    } catch (error) {
      log.warn(
        `The system's credential store can't be used (${error}). Secrets are kept in ${file}, for this user only.`,
      );
    }
  }
  return fileStore(file);
}

/** Each page keeps a copy of the entries, so the others hear of every change, in the order in which it was stored. */
export function registerCredentialHandlers(
  channels: ChannelRegistry,
  userData: string,
  allPages: () => Caller[],
): void {
  let found: Promise<CredentialStore> | undefined;
  const store = () => {
    found ??= findStore(userData);
    return found;
  };
  const known: readonly string[] = Object.values(credentialNames);
  function check(name: unknown) {
    if (!known.includes(name as string)) throw new Error('no such credential');
  }

  channels.handle('credentials.readAll', async () => {
    const { read } = await store();
    const names = Object.values(credentialNames);
    const values = await Promise.all(names.map(read));
    // A page's errors reach the log and the crash markers as they were thrown.
    for (const value of values) hideSecret(value ?? '');
    return Object.fromEntries(names.map((name, index) => [name, values[index]]).filter(([, value]) => value));
  });
  const inTurn = createSerialQueue<CredentialName>();
  const change = (caller: Caller, name: CredentialName, value?: string) =>
    inTurn(name, async () => {
      const { save, remove } = await store();
      await (value === undefined ? remove(name) : save(name, value));
      for (const page of allPages()) if (page !== caller) page.push('credentials.onChanged', { name, value });
    });
  channels.handleFrom('credentials.save', async (caller, name, value) => {
    check(name);
    if (typeof value !== 'string') throw new Error('a credential is a text');
    hideSecret(value);
    await change(caller, name, value);
  });
  channels.handleFrom('credentials.remove', async (caller, name) => {
    check(name);
    await change(caller, name);
  });
}
