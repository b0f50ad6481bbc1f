import {
  changelogText,
  readUpdateCheckAnswer,
  type UpdateCheckAnswer,
  type UpdateInfo,
  updateCheckPath,
} from '@/common/bridge/updateApi';
import type { SignedAdminApi } from '../cloud/signedAdminApi';

export function normalizeUpdateInfo(running: string, answer: UpdateCheckAnswer): UpdateInfo {
  const changelog = changelogText(answer.changelog) || '暂无更新说明';
  const downloadUrl = answer.downloadUrl || '';
  return {
    hasUpdate: Boolean(answer.hasUpdate),
    version: answer.version || running,
    currentVersion: answer.currentVersion || running,
    releaseDate: answer.releaseDate,
    mandatory: Boolean(answer.mandatory),
    changelog,
    releaseNotes: changelog,
    downloadUrl,
    fileName: answer.fileName || '',
    feedBaseUrl: answer.feedBaseUrl || '',
    upgradeMethods: answer.upgradeMethods ?? { inApp: true, tencentDownload: true },
    files: downloadUrl ? [{ url: downloadUrl, size: 0 }] : [],
  };
}

export async function askReleaseService(adminApi: SignedAdminApi, running: string): Promise<UpdateInfo> {
  const path = updateCheckPath(running, process.platform);
  const answer = await adminApi.signedAdminApiFetch({ method: 'GET', path });
  if (!answer.success) throw new Error(answer.error);
  return normalizeUpdateInfo(running, readUpdateCheckAnswer(answer.data));
}
