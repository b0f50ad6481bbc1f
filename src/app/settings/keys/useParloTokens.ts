/*
 * Manages which key is used for the gateway, picked from the account's tokens or typed by hand.
 * Choosing or typing changes local state; the key itself changes in `proveAndSave`, after a probe.
 * Each test and save goes through `check.run`, which shows the verdict, and each edit clears the
 * verdict, since it was about the former choice. Two ids are kept apart: the token selected in the
 * list and the token whose key is in use.
 */
import { useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { normalizeGatewayKey } from '@/account/apiKeys';
import { cacheTokens, readCachedTokens, resolveFullKey } from '@/account/keys/gatewayTokens';
import {
  isManualParloKey,
  isRefusedKey,
  probeParloKey,
  readSavedTokenId,
  readTokenIdInUse,
  saveParloKey,
} from '@/account/keys/parloKey';
import { failedAt } from '@/common/errors';
import { settingsKeys, writeSetting } from '@/common/settings';
import { readAccountId } from '@/platform/identity';
import {
  askToSaveUnproven,
  notSavedAsInvalid,
  requireTypedKey,
  savedAndProven,
  secretKeyPrefix,
  useKeyCheck,
} from './keyCheck';
import { useTokenList } from './useTokenList';

export type TokenInputMode = 'select' | 'input';

/** The key of the maker's gateway: one of the account's tokens, or one that the user types. */
export function useParloTokens() {
  const parloApiKey = useApiConfigStore(state => state.parloApiKey);
  const list = useTokenList(readCachedTokens, cacheTokens);
  const check = useKeyCheck();
  const [selectedTokenId, setSelectedTokenId] = useState(readSavedTokenId);
  // Choosing from the list changes the selection at once, the key only with a save.
  const [tokenIdInUse, setTokenIdInUse] = useState(readTokenIdInUse);
  // The key in use decides only the first mode. Switching modes later stores nothing.
  const [tokenInputMode, setMode] = useState<TokenInputMode>(isManualParloKey() ? 'input' : 'select');
  const [manualKeyInput, setManualKeyInput] = useState('');

  // Entries of the list can have an empty key, so the full one is fetched by the token's id.
  async function selectedKey() {
    if (!selectedTokenId) throw new Error('请先选择一个 API 令牌');
    return resolveFullKey(selectedTokenId).catch(error => {
      throw failedAt('获取完整 key 失败', error);
    });
  }
  const typedKey = () => requireTypedKey(normalizeGatewayKey(manualKeyInput));

  // Without `tokenId` the key counts as typed by hand.
  async function proveAndSave(key: string, tokenId?: string) {
    // Taken before the first await, to be compared once the probe and a possible dialog are over.
    const accountId = readAccountId();
    const probe = await probeParloKey(key);
    if (isRefusedKey(probe)) return notSavedAsInvalid;
    // An accepted key is saved at once. A probe without a status got no answer, so the user
    // decides. One with a status, say 500, is turned down without a question.
    const isWanted =
      probe.ok || (!probe.status && (await askToSaveUnproven(probe.message, '是否直接保存？')));
    if (!isWanted) return { ok: false, message: `❌ ${probe.message}` };
    // Another account may have logged in meanwhile, and would pay with it.
    if (readAccountId() !== accountId) return undefined;
    saveParloKey(key, tokenId);
    // A typed key empties both ids, so that neither the list nor the label goes on naming the
    // former token.
    setSelectedTokenId(tokenId ?? '');
    setTokenIdInUse(tokenId ?? '');
    check.markSaved();
    // A key saved without proof gets the saved mark but no verdict, since nothing was verified.
    return probe.ok ? savedAndProven : undefined;
  }

  function activeSourceLabel() {
    if (!parloApiKey) return '尚未配置';
    if (isManualParloKey()) return `当前使用：手动 ${secretKeyPrefix}…${parloApiKey.slice(-4)}`;
    // Ids are compared as text: an entry with id 2 matches the stored '2'. When the list lacks the
    // token, the label falls back to the bare id.
    const token = list.tokenList.find(({ id }) => String(id) === tokenIdInUse);
    if (token) return `当前使用：账户令牌「${token.name}」`;
    return tokenIdInUse ? `当前使用：账户令牌（id=${tokenIdInUse}）` : '当前使用：账户令牌（来源未知）';
  }

  const forgetVerdict = () => check.setTestResult(undefined);
  return {
    ...list,
    check: check.state,
    selectedTokenId,
    tokenInputMode,
    manualKeyInput,
    activeSourceLabel: activeSourceLabel(),
    handleSelectToken(id: string) {
      setSelectedTokenId(id);
      // Remembers the choice for the next time the settings open, without touching the key in use.
      writeSetting(settingsKeys.parloSavedTokenId, id);
      forgetVerdict();
    },
    handleModeChange(mode: TokenInputMode) {
      setMode(mode);
      forgetVerdict();
    },
    handleManualInputChange(text: string) {
      setManualKeyInput(text);
      forgetVerdict();
    },
    // The probe's own result serves as the verdict here, and nothing is saved.
    handleTestSelectedToken: () => check.run(async () => probeParloKey(await selectedKey())),
    handleSaveSelectedToken: () => check.run(async () => proveAndSave(await selectedKey(), selectedTokenId)),
    handleTestManualKey: () => check.run(async () => probeParloKey(typedKey())),
    handleSaveManualKey: () => check.run(async () => proveAndSave(typedKey())),
  };
}

export type ParloTokens = ReturnType<typeof useParloTokens>;
