import { withTimeout } from '@/common/async';
import { credentialNames, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { readCredential, removeCredential } from '@/platform/credentials';
import { platformHost } from '@/platform/platformHost';
import { isManualParloKey } from './keys/parloKey';
import { readLoginRecord } from './loginRecord';

async function stopAgentRuntime(): Promise<void> {
  if (!platformHost.capabilities.qel) return;
  await withTimeout((async () => platformHost.qel?.stop?.())(), 2000, 'stop').catch(() => {});
}

/** A gateway key that the user typed in is theirs; one that came with the account goes with it. */
async function forgetGatewayKeys(): Promise<void> {
  const legacyKey = readCredential(credentialNames.gatewayKey);
  if (legacyKey && legacyKey === readCredential(credentialNames.legacyManualKey))
    writeSetting(settingsKeys.legacyKeyOwner, String(readLoginRecord()?.user.apiId));
  await removeCredential(credentialNames.gatewayKey);
  await removeCredential(credentialNames.legacyTokenList);
  removeSetting(settingsKeys.parloTokenList);
  if (platformHost.kind !== 'web' && isManualParloKey()) return;
  await removeCredential(credentialNames.parloKey);
  removeSetting(settingsKeys.parloKeySource);
}

/** Takes away all by which the account's money could still be spent. */
export async function leaveAccount(): Promise<void> {
  await Promise.all([stopAgentRuntime(), forgetGatewayKeys()]);
}
