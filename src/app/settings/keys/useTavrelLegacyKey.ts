/*
 * Manages the key of the older gateway in both its forms, typed or picked from the account's
 * tokens. A test only probes the endpoint; a save probes it and then writes the mode, the manual
 * key where one was typed, and the key in use. A token picked from the list stays local in
 * `chosenKey` until it is saved or the mode changes. Creating and deleting tokens is left to the
 * shared helpers, after which the list is brought up to date here.
 */
import { useRef, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { normalizeGatewayKey } from '@/account/apiKeys';
import type { GatewayTokenEntry } from '@/account/keys/gatewayTokens';
import { readLegacyTokens } from '@/account/keys/gatewayTokens';
import { errorMessage } from '@/common/errors';
import { credentialNames, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { productBase } from '@/models/contract/endpoints';
import { readCredential, saveCredential } from '@/platform/credentials';
import {
  askToDeleteKey,
  askToSaveUnproven,
  type KeyVerdict,
  notSavedAsInvalid,
  requireTypedKey,
  savedAndProven,
  useKeyCheck,
} from './keyCheck';
import { cacheLegacyTokens, createGeneralToken, deleteLegacyToken } from './legacyTokens';
import type { TokenInputMode } from './useParloTokens';
import { useTokenList } from './useTokenList';

/** Asks the endpoint in use: a third party's key must not go to the default gateway. A text tells why no answer came. */
async function probeLegacyKey(key: string): Promise<Response | string> {
  // The endpoint is read at the moment of the call, so a newly saved one counts without a new
  // render.
  const address = `${productBase(useApiConfigStore.getState().tavrelApiEndpoint)}/v1/models`;
  const headers = { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' };
  // Only a failure to get a response becomes text. A 401 or 500 is still a `Response`, so callers
  // have to look at `ok` and `status`.
  return fetch(address, { headers }).catch(error => errorMessage(error, '无法连接到服务器'));
}

async function testLegacyKey(key: string): Promise<KeyVerdict> {
  const answer = await probeLegacyKey(key);
  if (typeof answer === 'string') return { ok: false, message: `网络错误：${answer}` };
  if (answer.ok) return { ok: true, message: 'API Key 有效，连接成功' };
  if (answer.status === 401) return { ok: false, message: 'API Key 无效或已过期' };
  // What remains is an answer other than success or 401: a 503 reads as 测试失败：503 followed by its
  // status text.
  return { ok: false, message: `测试失败：${answer.status} ${answer.statusText}` };
}

const readManualKey = () => readCredential(credentialNames.legacyManualKey);

/** The key of the product's own, older gateway: typed, or one of the account's tokens. Its page offers typing only. */
export function useTavrelLegacyKey() {
  const { tavrelApiKey, setTavrelApiKey } = useApiConfigStore();
  const check = useKeyCheck();
  const list = useTokenList(readLegacyTokens, cacheLegacyTokens);
  const [manualKeyInput, setManualKeyInput] = useState(readManualKey);
  const [chosenKey, setChosenKey] = useState<string>();
  // A picked token hides the stored key until `save` resets it. `??` lets an empty stored key
  // through, which `selectedKey` then refuses.
  const localKey = chosenKey ?? tavrelApiKey;
  const isCreatingToken = useRef(false);
  const typedKey = () => requireTypedKey(normalizeGatewayKey(manualKeyInput));
  function selectedKey() {
    if (!localKey) throw new Error('请先选择一个API令牌');
    return localKey;
  }

  // Clearing goes through here too, with an empty key, and must not flash the saved mark.
  function save(key: string) {
    setTavrelApiKey(key);
    // From here on `localKey` follows the store again.
    setChosenKey(undefined);
    if (key) check.markSaved();
  }
  async function proveAndSave(key: string, mode: TokenInputMode) {
    const answer = await probeLegacyKey(key);
    const isUnproven = typeof answer === 'string';
    if (isUnproven) {
      // Declining ends the save with nothing written and no verdict.
      if (!(await askToSaveUnproven(answer, '可能是跨域限制，是否直接保存？'))) return undefined;
    } else if (!answer.ok) {
      return answer.status === 401
        ? notSavedAsInvalid
        : { ok: false, message: `❌ 验证失败：${answer.status}` };
    }
    // The first write. A refused or declined key has returned by now, leaving the mode, the manual
    // key and the key in use as they were.
    writeSetting(settingsKeys.tavrelKeyMode, mode);
    if (mode === 'input') {
      // It takes the place of another account's, whose next login must not bring this one into use.
      removeSetting(settingsKeys.legacyKeyOwner);
      // Awaited before the key comes into use: if the credential can't be written, the error
      // becomes the verdict and `save` is not reached.
      await saveCredential(credentialNames.legacyManualKey, key);
    }
    save(key);
    return isUnproven ? undefined : savedAndProven;
  }

  return {
    ...list,
    check: check.state,
    localKey,
    manualKeyInput,
    setManualKeyInput(text: string) {
      setManualKeyInput(text);
      // The verdict was about the former text. Clearing it also lets the format warning appear
      // again.
      check.setTestResult(undefined);
    },
    handleTestManualKey: () => check.run(async () => testLegacyKey(typedKey())),
    handleSaveManualKey: () => check.run(async () => proveAndSave(typedKey(), 'input')),
    handleSelectToken: ({ key }: GatewayTokenEntry) => setChosenKey(key),
    handleTestSelectedToken: () => check.run(async () => testLegacyKey(selectedKey())),
    handleSaveSelectedToken: () => check.run(async () => proveAndSave(selectedKey(), 'select')),
    // Switching to typing reloads the stored manual key and drops an unsaved draft. Switching to
    // the list puts `localKey` into use at once, without a probe.
    handleModeChange(mode: TokenInputMode) {
      writeSetting(settingsKeys.tavrelKeyMode, mode);
      if (mode === 'input') setManualKeyInput(readManualKey());
      else if (localKey) save(localKey);
    },
    async handleClearApiKey() {
      if (await askToDeleteKey('确定删除已保存的 API Key 吗？')) save('');
    },
    async handleDeleteToken(token: GatewayTokenEntry) {
      // Filters a fresh reading of the cache by key, so nothing is removed from the list unless
      // the deletion succeeded.
      if (await deleteLegacyToken(token))
        list.replaceTokens(readLegacyTokens().filter(({ key }) => key !== token.key));
    },
    async handleCreateToken() {
      // A ref changes at once, unlike state, so a second click before the next render is stopped
      // as well.
      if (isCreatingToken.current) return;
      isCreatingToken.current = true;
      // The new token is not in the list yet; the refresh fetches it.
      if (await createGeneralToken(list.replaceTokens)) await list.handleRefreshTokens();
      isCreatingToken.current = false;
    },
  };
}

export type TavrelLegacyKey = ReturnType<typeof useTavrelLegacyKey>;
