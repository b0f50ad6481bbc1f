import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { credentialNames, settingsKeys } from '@/common/settings';
import { saveCredential } from '@/platform/credentials';
import { emitTokenUpdated } from '@/platform/identity';
import { getParloApiKey, getParloEndpoint, useApiConfigStore } from './apiConfig';
import { startAccount } from './start';

const config = useApiConfigStore.getState;

let desktop: ReturnType<typeof enterDesktop>;
let stop: () => void;
beforeEach(async () => {
  localStorage.clear();
  desktop = enterDesktop();
  desktop.stored.set(credentialNames.soraKey, 'sk-sora');
  localStorage.setItem(settingsKeys.currentApiProvider, 'midjourney');
  stop = await startAccount();
});
afterEach(() => {
  stop();
  desktop.leave();
});

test('keys live in the credential store, and a slip does not cost the user a working one', async () => {
  expect(config()).toMatchObject({ currentApiProvider: 'parlo', soraApiKey: 'sk-sora' });
  config().setSoraApiKey('sk-***ora');
  expect(config().soraApiKey).toBe('sk-sora');
  config().setVolcengineApiKey(' "ark-key"\n');
  let heard: string | undefined;
  const stopListening = useApiConfigStore.subscribe(() => {
    heard = getParloApiKey();
  });
  config().setParloApiKey('sk-parlo');
  stopListening();
  expect(heard).toBe('sk-parlo');
  await expect.poll(() => desktop.stored.get(credentialNames.volcengineKey)).toBe('ark-key');
  expect(JSON.stringify(localStorage)).not.toMatch(/ark-key|sk-parlo/);
});

test('an endpoint that is no web address falls back to the installation’s, which is never stored', () => {
  const { productGateway, makerGateway } = installationAddresses();
  config().setTavrelApiEndpoint('https://own.example/v1/');
  expect(config().tavrelApiEndpoint).toBe('https://own.example/v1');
  config().setTavrelApiEndpoint('nonsense');
  expect(config().tavrelApiEndpoint).toBe(productGateway);
  expect(localStorage.getItem(settingsKeys.tavrelEndpoint)).toBeNull();
  config().setParloEndpoint('');
  expect(getParloEndpoint()).toBe(makerGateway);
});

test('a renewed token shows without a reload', async () => {
  await saveCredential(credentialNames.systemToken, 'token-2');
  emitTokenUpdated({ accountId: '7', systemToken: 'token-2' });
  expect(config().tavrelSystemToken).toBe('token-2');
});
