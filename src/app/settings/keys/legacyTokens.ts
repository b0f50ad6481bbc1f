/*
 * Creates and deletes the account's tokens on the gateway, with the dialogs and toasts that go
 * with it. Both operations first take the account's id and system token from the store, then send
 * their calls through `succeeds`, which turns refusals and rejections alike into one toast and a
 * boolean. The caller gets that boolean and updates its own list.
 */
import { useApiConfigStore } from '@/account/apiConfig';
import { fetchTokenList, type GatewayTokenEntry, readLegacyTokens } from '@/account/keys/gatewayTokens';
import { errorMessage } from '@/common/errors';
import { credentialNames } from '@/common/settings';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { saveCredential } from '@/platform/credentials';
import { platformHost } from '@/platform/platformHost';

const generalTokenName = '通用令牌';
/** The gateway's channel groups that it may use. */
const generalTokenGroups =
  '限时特价,gemini-cli,MJ慢速,特价kling,特价vidu,优质banana,default,优质gemini,逆向,纯AZ,官转gemini,官转';

/**
 * The cache is a convenience: when it can't be written, the failure is swallowed and the caller
 * goes on.
 */
export function cacheLegacyTokens(tokens: GatewayTokenEntry[]): void {
  saveCredential(credentialNames.legacyTokenList, JSON.stringify(tokens)).catch(() => {});
}

/**
 * The pair is spread as the first two arguments of the proxy calls, so its order matters.
 * Undefined means that the user has already been told to log in.
 */
function askForAccount(): [accountId: string, systemToken: string] | undefined {
  const { tavrelAccountId, tavrelSystemToken } = useApiConfigStore.getState();
  if (tavrelAccountId && tavrelSystemToken) return [tavrelAccountId, tavrelSystemToken];
  toast.warning('请先登录以获取账户ID和系统令牌');
}

/** False, after a toast that begins with `failure`, when the site refused or couldn't be asked. */
async function succeeds(failure: string, call: Promise<{ success: boolean; message?: string }>) {
  // The request is already under way when it arrives here as a promise. A rejection takes the
  // shape of a refusal, so one path reports both.
  const { success, message } = await call.catch(error => ({ success: false, message: errorMessage(error) }));
  if (!success) toast.error(failure + (message || '未知错误'));
  return success;
}

/** Answers whether the token is gone. */
export async function deleteLegacyToken({ id = '', key, name }: GatewayTokenEntry): Promise<boolean> {
  const account = askForAccount();
  // Only the last four characters of the key are shown: one that ends in 9f3c appears as ****9f3c.
  const message = `名称：${name}\n令牌：****${key.slice(-4)}\n\n删除后无法恢复。`;
  if (!account || !(await confirmDialog({ title: '删除令牌', message, confirmLabel: '删除' }))) return false;
  const isGone = await succeeds('删除令牌失败: ', platformHost.auth.apiProxyDeleteToken(...account, id));
  if (isGone) toast.success(`令牌已删除：${name}`);
  return isGone;
}

/** Replaces the account's general-purpose tokens by a new one. Answers whether it was made. */
export async function createGeneralToken(onTokens: (tokens: GatewayTokenEntry[]) => void): Promise<boolean> {
  const account = askForAccount();
  if (!account) return false;
  // `onTokens` has to update the cache that `readLegacyTokens` reads, because the search for twins
  // below goes by that cache and not by this reply.
  const listed = fetchTokenList().then(({ tokens }) => {
    if (tokens.length > 0) onTokens(tokens);
    return { success: true };
  });
  if (!(await succeeds('获取最新令牌列表失败: ', listed))) return false;

  const twins = readLegacyTokens().filter(({ name }) => name === generalTokenName);
  const message = `名称：${generalTokenName}\n重复数量：${twins.length} 个\n\n是否删除所有同名旧令牌并创建新令牌？`;
  if (
    twins.length > 0 &&
    !(await confirmDialog({ title: '发现同名令牌', message, confirmLabel: '删除并创建' }))
  )
    return false;
  // Goes one by one and stops at the first failure, before anything is created. With three twins
  // and a refusal on the second, the first is gone, the third is untouched and no new token
  // exists.
  for (const { id } of twins) {
    // Compared with undefined, so that an id of 0 would still count as an id.
    if (id === undefined) {
      toast.error('旧令牌缺少 ID 信息，无法自动删除。请先刷新令牌列表后再重试。', 5000);
      return false;
    }
    if (!(await succeeds('删除旧令牌失败: ', platformHost.auth.apiProxyDeleteToken(...account, id))))
      return false;
  }
  // A reply that carries data counts as success even when its own flag says otherwise.
  const created = platformHost.auth
    .apiProxyCreateToken(...account, generalTokenName, generalTokenGroups)
    .then(reply => ({ ...reply, success: reply.success || Boolean(reply.data) }));
  const isMade = await succeeds('创建令牌失败: ', created);
  if (isMade) toast.success('通用令牌创建成功');
  return isMade;
}
