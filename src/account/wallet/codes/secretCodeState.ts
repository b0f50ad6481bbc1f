/*
 * Tells whether secret codes are on and keeps the count of unread takedowns in an account store,
 * so that components using it share one number.
 */
import { useEffect } from 'react';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { createAccountStore } from '../../accountStore';
import { useSiteStatus } from '../../useSiteStatus';
import { secretCodeApi } from './secretCodeApi';

/**
 * Only an explicit false turns the feature off; a status without the field leaves it on.
 */
export const useSecretCodeEnabled = (): boolean => useSiteStatus().secret_code_enabled !== false;

const store = createAccountStore({ unread: 0 });

async function refetch(): Promise<void> {
  if (!isAccountFeatureEnabled()) return;
  const write = store.latestWriter();
  try {
    const { unread } = await secretCodeApi.unreadCount();
    // Anything but a positive number is stored as 0.
    write({ unread: typeof unread === 'number' && unread > 0 ? unread : 0 });
  } catch {
    // A badge is not worth a message.
  }
}

/** How many takedowns of their secret codes the user hasn't acknowledged. */
export function useSecretCodeUnread(enabled = true): { unread: number; refetch(): Promise<void> } {
  useEffect(() => {
    if (enabled) void refetch();
  }, [enabled]);
  const { unread } = store.useStore();
  // While disabled it neither fetches on mount nor shows a count that another component has
  // loaded.
  return { unread: enabled ? unread : 0, refetch };
}
