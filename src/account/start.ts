import { createLog } from '@/common/log';
import { credentialNames } from '@/common/settings';
import { together } from '@/common/together';
import { loadCredentials, readCredential } from '@/platform/credentials';
import { onTokenUpdated, readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { recoverIdentityOnce, setSessionRecovery } from '@/platform/tokenRecoverer';
import { getParloApiKey, refreshApiConfig, useApiConfigStore } from './apiConfig';
import { startAuthState } from './authState';
import { recoverTavrelSession, tellHostAccount } from './desktopSession';
import { autoProvisionInitialToken } from './keys/provisioning';
import { type AccountNeighbours, connectAccountNeighbours, neighbours } from './neighbours';

const log = createLog('account');

/**
 * Starts the account room; to be awaited before the application mounts, since keys and tokens are read synchronously
 * from then on. Answers how to stop.
 */
export async function startAccount(given: Partial<AccountNeighbours> = {}): Promise<() => void> {
  connectAccountNeighbours(given);
  setSessionRecovery(recoverTavrelSession);
  await loadCredentials();
  refreshApiConfig();
  const accountId = readAccountId();
  if (platformHost.kind !== 'web') {
    if (accountId) void tellHostAccount(accountId);
    neighbours
      .resolveStorageRoot()
      .then(storageRootPath => storageRootPath && useApiConfigStore.setState({ storageRootPath }))
      .catch(error => log.error('同步存储配置失败:', error));
  }
  // The token of an earlier login could not be fetched then.
  const hasToken = !accountId || readCredential(credentialNames.systemToken);
  const recovered = hasToken ? Promise.resolve() : recoverIdentityOnce(Date.now());
  if (accountId && !getParloApiKey()) void recovered.then(autoProvisionInitialToken);
  return together(startAuthState(), onTokenUpdated(refreshApiConfig));
}
