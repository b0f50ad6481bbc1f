import { create } from 'zustand';
import { installationAddresses } from '@/common/installation';
import { createLog } from '@/common/log';
import {
  type CredentialName,
  credentialNames,
  readSetting,
  removeSetting,
  type SettingsKey,
  settingsKeys,
  writeSetting,
} from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { readCredential, saveCredential } from '@/platform/credentials';
import { isStorableKey, normalizeEndpoint, normalizeGatewayKey } from './apiKeys';
import './events';
import { noteTypedKey } from './keys/typedKeys';
import { neighbours } from './neighbours';

const log = createLog('account');

const apiProviders = ['parlo', 'tavrel', 'volcengine', 'alibaba', 'jimeng'] as const;
export type ApiProvider = (typeof apiProviders)[number];

/** The keys, endpoints and account values that settings, console and generation read and change. */
export interface ApiConfig {
  tavrelApiKey: string;
  tavrelApiEndpoint: string;
  tavrelAccountId: string;
  tavrelSystemToken: string;
  parloApiKey: string;
  /** Empty means the gateway's own address: `getParloEndpoint` answers the one in use. */
  parloEndpoint: string;
  volcengineApiKey: string;
  volcengineApiEndpoint: string;
  alibabaCloudApiKey: string;
  jimengSessionId: string;
  soraApiKey: string;
  storageRootPath: string;
  currentApiProvider: ApiProvider;
}

function readProvider(): ApiProvider {
  const stored = readSetting(settingsKeys.currentApiProvider);
  return apiProviders.find(provider => provider === stored) ?? 'parlo';
}

const defaultTavrelEndpoint = () => installationAddresses().productGateway;

/** The record as it is stored now. */
export function readApiConfig(): ApiConfig {
  const setting = (key: SettingsKey) => readSetting(key) ?? '';
  return {
    tavrelApiKey: readCredential(credentialNames.gatewayKey),
    tavrelApiEndpoint: normalizeEndpoint(setting(settingsKeys.tavrelEndpoint), defaultTavrelEndpoint()),
    tavrelAccountId: setting(settingsKeys.accountId),
    tavrelSystemToken: readCredential(credentialNames.systemToken),
    parloApiKey: readCredential(credentialNames.parloKey),
    parloEndpoint: setting(settingsKeys.parloEndpoint),
    volcengineApiKey: normalizeGatewayKey(readCredential(credentialNames.volcengineKey)),
    volcengineApiEndpoint: normalizeGatewayKey(setting(settingsKeys.volcengineEndpoint)),
    alibabaCloudApiKey: readCredential(credentialNames.alibabaKey),
    jimengSessionId: readCredential(credentialNames.jimengSession),
    soraApiKey: readCredential(credentialNames.soraKey),
    storageRootPath: neighbours.readStorageRoot(),
    currentApiProvider: readProvider(),
  };
}

/** The key of the maker's gateway; nothing when none is set. */
export const getParloApiKey = (): string | undefined =>
  readCredential(credentialNames.parloKey).trim() || undefined;

/** The address of the maker's gateway: the user's own, else the installation's. */
export const getParloEndpoint = (): string =>
  normalizeEndpoint(readSetting(settingsKeys.parloEndpoint) ?? '', installationAddresses().makerGateway);

interface ApiConfigActions {
  setTavrelApiKey(value: string): void;
  setTavrelApiEndpoint(value: string): void;
  setTavrelAccountId(value: string): void;
  setTavrelSystemToken(value: string): void;
  setParloApiKey(value: string): void;
  setParloEndpoint(value: string): void;
  setVolcengineApiKey(value: string): void;
  setVolcengineApiEndpoint(value: string): void;
  setAlibabaCloudApiKey(value: string): void;
  setJimengSessionId(value: string): void;
  setSoraApiKey(value: string): void;
  setStorageRootPath(value: string): void;
  setCurrentApiProvider(value: ApiProvider): void;
}

function keepCredential(name: CredentialName, value: string): void {
  saveCredential(name, value).catch(error => {
    log.error('凭证保存失败:', name, error);
    toast.error('API Key 未能保存，重启后需要重新填写');
  });
}

export const useApiConfigStore = create<ApiConfig & ApiConfigActions>()(set => {
  /** A setter that writes the value through to its storage first: whoever hears of the change may read it there. */
  const credential = (field: keyof ApiConfig, name: CredentialName) => (value: string) => {
    noteTypedKey(name, value);
    keepCredential(name, value);
    set({ [field]: value });
  };
  const setting = (field: keyof ApiConfig, key: SettingsKey) => (value: string) => {
    writeSetting(key, value);
    set({ [field]: value });
  };
  /** Ignores what can't be a key, so that a slip doesn't cost the user a working one. */
  const guarded = (save: (value: string) => void) => (value: string) => {
    if (isStorableKey(value)) save(value);
  };
  const saveVolcengineKey = credential('volcengineApiKey', credentialNames.volcengineKey);
  const saveVolcengineEndpoint = setting('volcengineApiEndpoint', settingsKeys.volcengineEndpoint);

  return {
    ...readApiConfig(),
    setTavrelApiKey: credential('tavrelApiKey', credentialNames.gatewayKey),
    setTavrelAccountId: setting('tavrelAccountId', settingsKeys.accountId),
    setTavrelSystemToken: credential('tavrelSystemToken', credentialNames.systemToken),
    setParloApiKey: credential('parloApiKey', credentialNames.parloKey),
    setParloEndpoint: setting('parloEndpoint', settingsKeys.parloEndpoint),
    setVolcengineApiKey: guarded(value => saveVolcengineKey(normalizeGatewayKey(value))),
    setVolcengineApiEndpoint: value => saveVolcengineEndpoint(normalizeGatewayKey(value)),
    setAlibabaCloudApiKey: guarded(credential('alibabaCloudApiKey', credentialNames.alibabaKey)),
    setJimengSessionId: guarded(credential('jimengSessionId', credentialNames.jimengSession)),
    setSoraApiKey: guarded(credential('soraApiKey', credentialNames.soraKey)),

    setTavrelApiEndpoint(value) {
      const standard = defaultTavrelEndpoint();
      const tavrelApiEndpoint = normalizeEndpoint(value, standard);
      set({ tavrelApiEndpoint });
      // The installation's own address isn't stored: it may be another one at the next start.
      if (tavrelApiEndpoint === standard) removeSetting(settingsKeys.tavrelEndpoint);
      else writeSetting(settingsKeys.tavrelEndpoint, tavrelApiEndpoint);
    },
    setCurrentApiProvider(currentApiProvider) {
      set({ currentApiProvider });
      writeSetting(settingsKeys.currentApiProvider, currentApiProvider);
      sendWindowEvent('orvex_api_provider_changed');
    },
    setStorageRootPath(storageRootPath) {
      set({ storageRootPath });
      neighbours.setStorageRoot(storageRootPath).catch(error => log.error('同步存储配置失败:', error));
    },
  };
});

/** Takes over what logging in, logging out or a renewed token have changed in the store. */
export const refreshApiConfig = (): void => useApiConfigStore.setState(readApiConfig());

/** Hears when an account can ask for its tasks again: somebody has logged in, or got another key. */
export const onAccountKey = (listener: () => void): (() => void) =>
  useApiConfigStore.subscribe((now, before) => {
    const isSame = now.parloApiKey === before.parloApiKey && now.tavrelAccountId === before.tavrelAccountId;
    if (now.parloApiKey && !isSame) listener();
  });

/** The record and its setters, for components. Each setter writes through to the storage at once. */
export const useApiConfig = (): ApiConfig & ApiConfigActions => useApiConfigStore();
