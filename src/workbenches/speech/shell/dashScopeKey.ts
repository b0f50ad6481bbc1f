import { readApiConfig, useApiConfigStore } from '@/account/apiConfig';

/** The user's own key for DashScope; empty without one. */
export const dashScopeKey = (): string => readApiConfig().alibabaCloudApiKey.trim();

/** `dashScopeKey` for a component, which is drawn anew when the user sets the key. */
export const useDashScopeKey = (): string =>
  useApiConfigStore(({ alibabaCloudApiKey }) => alibabaCloudApiKey.trim());
