import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AdminApiRequest } from '@/common/bridge/adminApi';
import { readTextFile, writeTextFile } from '../storage/textFiles';

/** By their file: two who ask at the first start must not make two ids. */
const ids = new Map<string, Promise<string>>();

/** Answers this installation's id, which is made once and kept with the user's data. */
export function createInstallId(userData: string): () => Promise<string> {
  const file = join(userData, 'install-id');

  async function readOrCreate() {
    const stored = existsSync(file) ? (await readTextFile(file)).trim() : '';
    if (/^[\w-]{8,64}$/.test(stored)) return stored;
    const made = randomUUID();
    await writeTextFile(file, made);
    return made;
  }

  return () => {
    const id =
      ids.get(file) ??
      readOrCreate().catch(error => {
        ids.delete(file);
        throw error;
      });
    ids.set(file, id);
    return id;
  };
}

/** Reports that come from an installation, whoever is logged in. */
const installationPaths = ['/api/telemetry/events', '/api/telemetry/incidents'];

export interface InstallationFacts {
  getOrCreateInstallId(): Promise<string>;
  getAccountId(): string | null;
  version: string;
}

/** Puts the installation's own identity into its reports; other requests pass unchanged. */
export async function withInstallIdentity(
  request: AdminApiRequest,
  { getOrCreateInstallId, getAccountId, version }: InstallationFacts,
): Promise<AdminApiRequest> {
  if (!installationPaths.includes(request.path)) return request;
  const installId = await getOrCreateInstallId();
  const accountId = Number(getAccountId());
  return {
    ...request,
    body: {
      api_id: Number.isInteger(accountId) && accountId > 0 ? accountId : null,
      // Events name the account that they belong to, which may have logged out since.
      ...(request.body as object),
      install_id: installId,
      app_version: version,
    },
    identitySource: `install:${installId}`,
  };
}
