import { Suspense, useEffect, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { LateDialogFailure, LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import type { SettingsPlace } from './SettingsModal';

const SettingsModal = latePart(
  async () => (await import('./SettingsModal')).SettingsModal,
  LateDialogFailure,
);
const ParloSetupPrompt = latePart(
  async () => (await import('./prompts/ParloSetupPrompt')).ParloSetupPrompt,
  LateNothing,
);

/** The settings window and the prompt that leads to it, over the home as over a project. Both load when first needed. */
export function SettingsHost() {
  const accountId = useAuthState(state => state.currentUser?.apiId);
  const [place, setPlace] = useState<SettingsPlace>({ tab: 'api', provider: 'parlo' });
  const [isOpen, setOpen] = useState(false);
  const [asksForKey, setAsksForKey] = useState(false);
  // Every opening starts from what is stored: a login may have changed the keys meanwhile.
  const [openings, setOpenings] = useState(0);
  const [isPrompting, setPrompting] = useState(false);
  useEffect(
    () =>
      onWindowEvents({
        orvex_open_settings(target) {
          const { provider, tab = provider && 'api' } = target ?? {};
          setPlace(last => ({ tab: tab ?? last.tab, provider: provider ?? last.provider }));
          // The official key is chosen from a list.
          setAsksForKey(provider !== undefined && provider !== 'parlo');
          setOpenings(count => count + 1);
          setOpen(true);
          setPrompting(false);
        },
        orvex_gateway_key_missing: () =>
          setPrompting(readSetting(settingsKeys.parloSetupDismissed) !== 'true'),
        orvex_request_relogin: () => setOpen(false),
      }),
    [],
  );

  function dismissPrompt(isForGood: boolean) {
    if (isForGood) writeSetting(settingsKeys.parloSetupDismissed, 'true');
    setPrompting(false);
  }
  return (
    <Suspense>
      {openings > 0 && (
        <SettingsModal
          key={`${accountId}-${openings}`}
          open={isOpen}
          place={place}
          asksForKey={asksForKey}
          onGoTo={target => setPlace({ ...place, ...target })}
          onClose={() => setOpen(false)}
        />
      )}
      {isPrompting && accountId !== undefined && (
        <ParloSetupPrompt
          onDismiss={dismissPrompt}
          onGoToSettings={() => sendWindowEvent('orvex_open_settings', { tab: 'api', provider: 'parlo' })}
        />
      )}
    </Suspense>
  );
}
