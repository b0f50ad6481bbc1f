/*
 * Holds what the key forms share: the verdict of a check, the state behind the test and save
 * buttons, the dialogs and the format warning. A form hands `run` a check; the old verdict goes,
 * the check is awaited, and what it returns or throws becomes the new one. Helpers such as
 * `requireTypedKey` can therefore throw a text meant for the user.
 */
import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { useFlash } from '@/kit/useFlash';
import { platformHost } from '@/platform/platformHost';

export const secretKeyPrefix = 'sk-';

export interface KeyVerdict {
  ok: boolean;
  message: string;
}

export const savedAndProven: KeyVerdict = { ok: true, message: '已保存并验证通过' };
export const notSavedAsInvalid: KeyVerdict = { ok: false, message: '❌ API Key 无效或已过期，无法保存' };

/** What a key's test and save buttons show. */
export interface KeyCheckState {
  testing: boolean;
  testResult: KeyVerdict | undefined;
  saved: boolean;
}

/** Runs a key's tests and saves. What a check throws is its verdict. */
export function useKeyCheck(savedMs = 2000) {
  const [testing, setTesting] = useState(false);
  const [testResult, setTestResult] = useState<KeyVerdict>();
  const [saved, markSaved] = useFlash(savedMs);
  // A check that answers undefined leaves no verdict on show, for instance after the user declined
  // to save.
  async function run(check: () => Promise<KeyVerdict | undefined>) {
    setTesting(true);
    setTestResult(undefined);
    // The catch sees rejections only, so `check` should be an async function: a plain one that
    // throws before it returns its promise would skip this line and the reset of `testing`.
    setTestResult(await check().catch(error => ({ ok: false, message: errorMessage(error, '连接失败') })));
    setTesting(false);
  }
  const state: KeyCheckState = { testing, testResult, saved };
  return { state, run, markSaved, setTestResult };
}

export function requireTypedKey(key: string): string {
  if (platformHost.kind === 'web') throw new Error('浏览器版不支持手动输入 Key，请在桌面应用中使用');
  if (!key) throw new Error('请输入 API Key');
  return key;
}

export const askToSaveUnproven = (failure: string, question: string) =>
  confirmDialog({
    title: '验证失败',
    message: `验证时出现网络错误：${failure}\n\n${question}`,
    confirmLabel: '直接保存',
    danger: false,
  });

export const askToDeleteKey = (message: string) =>
  confirmDialog({ title: '删除 API Key', message, confirmLabel: '删除' });

/** Silent once a test has said more than the look of the key can. */
export function formatWarningFor(keyName: string, typed: string, { testResult }: KeyCheckState) {
  // Empty text and 'sk-abc' give no warning, 'abc' does. It is a hint and blocks neither test nor
  // save.
  if (!typed || typed.startsWith(secretKeyPrefix) || testResult) return undefined;
  return `警告：内容格式可能不正确。${keyName} 通常以 "${secretKeyPrefix}" 开头。`;
}
