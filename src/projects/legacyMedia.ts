import { base64DataUrlToBlob } from '@/common/localUrl';
import { settingsPrefixes } from '@/common/settings';
import type { DatabaseManager } from '@/storage/database/databaseManager';

type Database = Pick<DatabaseManager, 'getDB' | 'isFallbackMode' | 'lsGet'>;

/**
 * An object URL of a medium that an earlier version kept in the page's own storage, or null. Whoever asks for it also
 * releases it.
 */
export async function getLegacyMedium(
  { getDB, isFallbackMode, lsGet }: Database,
  id: string,
): Promise<string | null> {
  if (isFallbackMode()) {
    const dataUrl = lsGet(`${settingsPrefixes.medium}${id}`);
    try {
      return dataUrl && URL.createObjectURL(base64DataUrlToBlob(dataUrl));
    } catch {
      return null;
    }
  }
  const database = await getDB();
  const stored =
    (await database.get('media', id)) ??
    (id.startsWith('asset-') ? undefined : await database.get('media', `asset-${id}`));
  return stored instanceof Blob ? URL.createObjectURL(stored) : null;
}
