import { join } from 'node:path';
import { isVersion } from '@/common/versions';
import { version as builtVersion } from '../../../package.json';
import { installFolder } from '../folders';
import { readRecordFile } from './recordFile';

/** The version that an application folder says it is. */
export function manifestVersion(appFolder: string): string | undefined {
  const { version } = readRecordFile(join(appFolder, 'package.json'));
  return isVersion(version) ? version : undefined;
}

/** Read when the studio starts, not when it is built: one build can be released under another number. */
export const getAppVersion = () => manifestVersion(installFolder) ?? builtVersion;
