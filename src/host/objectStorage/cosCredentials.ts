import type { CosUpload } from '@/common/bridge/objectStorageApi';
import type { CosStsCredential } from '@/common/storageCredential';
import { createCredentialCache } from '../cloud/credentialCache';
import type { SignedAdminApi } from '../cloud/signedAdminApi';
import { cloudFailure } from '../cloud/storageApi';

/** For whom and for what an upload is: each has a credential of its own. */
export type CosArea = Pick<CosUpload, 'apiKey' | 'fileType' | 'category'>;

const areaKey = ({ apiKey, fileType, category = '' }: CosArea) => `${apiKey} ${fileType}:${category}`;

/** The access to the public bucket, as the admin back end grants it. */
export function createCosStsCache({ signedAdminApiFetch, now }: SignedAdminApi) {
  const credentials = createCredentialCache<CosStsCredential>(now);

  async function request({ apiKey, fileType, category }: CosArea) {
    const answer = await signedAdminApiFetch({
      method: 'POST',
      path: '/api/cos/sts',
      body: { fileType, ...(category && { category }) },
      identitySource: apiKey,
    });
    if (answer.success) {
      if (answer.data) return { success: true as const, data: answer.data as CosStsCredential };
      return cloudFailure('INTERNAL_ERROR', 'cosUploadService: STS 响应非法 JSON');
    }
    const { code } = answer;
    const reason = answer.error.replace('[adminApi] ', '');
    return cloudFailure(
      code,
      code === 'NETWORK_ERROR'
        ? `cosUploadService: STS 请求网络错误 — ${reason}`
        : `cosUploadService: STS 请求被拒 (${code}) — ${reason}`,
    );
  }

  return {
    getCredential: (area: CosArea) => credentials.get(areaKey(area), () => request(area)),
    invalidate: (area: CosArea) => credentials.forget(areaKey(area)),
  };
}
