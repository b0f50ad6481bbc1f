import {
  type CredentialName,
  credentialNames,
  readJsonSetting,
  type SettingsKey,
  settingsKeys,
  writeJsonSetting,
} from '@/common/settings';
import { readCredential } from '@/platform/credentials';
import { readAccountId } from '@/platform/identity';

/** The keys with which users pay for themselves, each with the settings that only go with it. */
export const typedKeys: readonly { name: CredentialName; settings: readonly SettingsKey[] }[] = [
  {
    name: credentialNames.parloKey,
    settings: [settingsKeys.parloKeySource, settingsKeys.parloSavedTokenId, settingsKeys.parloKeyTokenId],
  },
  {
    name: credentialNames.volcengineKey,
    settings: [
      settingsKeys.volcengineEndpoint,
      settingsKeys.arkModeration,
      settingsKeys.arkUnmoderatedModels,
    ],
  },
  { name: credentialNames.overseasStorageSecret, settings: [settingsKeys.overseasStorage] },
  { name: credentialNames.alibabaKey, settings: [] },
  { name: credentialNames.soraKey, settings: [] },
  { name: credentialNames.jimengSession, settings: [] },
];

const isList = (value: unknown): value is unknown[] => Array.isArray(value);

/** The keys that were typed while nobody was logged in: they belong to whoever logs in next. */
export const readUnclaimedKeys = () => readJsonSetting(settingsKeys.unclaimedKeys, isList, []);

/** To be called before a key is stored that the user has typed. One that was there, or is removed, is nobody's new one. */
export function noteTypedKey(name: CredentialName, key: string): void {
  if (readAccountId() || key === readCredential(name)) return;
  const others = readUnclaimedKeys().filter(other => other !== name);
  writeJsonSetting(settingsKeys.unclaimedKeys, key ? [...others, name] : others);
}
