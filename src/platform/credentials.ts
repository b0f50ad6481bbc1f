import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import { hideSecret } from '@/common/redact';
import {
  type CredentialName,
  credentialNames,
  readSetting,
  removeSetting,
  writeSetting,
} from '@/common/settings';

const log = createLog('account');

/** Stands wherever the desktop edition holds a secret: the web back end keeps the real one. */
export const serverManagedMarker = 'server-managed';

const entries = new Map<CredentialName, string>();
/** Two changes of one entry must reach the store in their order. */
const inOrder = createSerialQueue<CredentialName>();
/** Entries that this page is changing: what others did to them before is out of date. */
const changing: CredentialName[] = [];

const store = () => globalThis.DesktopBridge?.credentials;

function keep(name: CredentialName, value: string): void {
  entries.set(name, value);
  hideSecret(value);
}

/**
 * Loads the entries of the system's credential store: before the application mounts, since everybody reads them
 * synchronously, and when the page has missed what others changed. What an earlier version left in the plain settings
 * moves into the store.
 */
export async function loadCredentials(): Promise<void> {
  const protectedStore = store();
  if (!protectedStore) return dropPlainSecrets();
  try {
    const stored = await protectedStore.readAll();
    entries.clear();
    for (const [name, value] of Object.entries(stored)) keep(name as CredentialName, value);
  } catch (error) {
    log.error('凭证读取失败:', error);
  }
  for (const name of Object.values(credentialNames)) {
    const plain = readSetting(name);
    if (plain === null) continue;
    try {
      if (plain && !entries.has(name)) await saveCredential(name, plain);
      removeSetting(name);
    } catch (error) {
      log.error('凭证迁移失败:', name, error);
    }
  }
}

/** Takes over what other pages of the studio change, and tells of it. Answers how to stop. */
export function followCredentials(onChange: () => void): () => void {
  const stop = store()?.onChanged?.(({ name, value }) => {
    if (changing.includes(name)) return;
    if (value) keep(name, value);
    else entries.delete(name);
    onChange();
  });
  return () => stop?.();
}

async function change(name: CredentialName, write: () => Promise<void>): Promise<void> {
  changing.push(name);
  try {
    await inOrder(name, write);
  } finally {
    changing.splice(changing.indexOf(name), 1);
  }
}

/** A browser has no protected store, so nothing but the marker is ever kept there. */
function dropPlainSecrets(): void {
  for (const name of Object.values(credentialNames)) {
    if (readSetting(name) !== serverManagedMarker) removeSetting(name);
  }
}

/** The entry as it was saved; empty when there is none. */
export function readCredential(name: CredentialName): string {
  return (store() ? entries.get(name) : readSetting(name)) ?? '';
}

/**
 * Readers see the new value at once; the promise tells whether it will still be there at the next start. An empty value
 * removes the entry.
 */
export async function saveCredential(name: CredentialName, value = ''): Promise<void> {
  if (!value) return removeCredential(name);
  const protectedStore = store();
  if (protectedStore) {
    keep(name, value);
    await change(name, () => protectedStore.save(name, value));
  } else if (value === serverManagedMarker) {
    writeSetting(name, value);
  }
}

export async function removeCredential(name: CredentialName): Promise<void> {
  const protectedStore = store();
  entries.delete(name);
  removeSetting(name);
  if (protectedStore) await change(name, () => protectedStore.remove(name));
}
