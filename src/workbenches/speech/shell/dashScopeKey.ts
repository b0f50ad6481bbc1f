import { readApiConfig, useApiConfigStore } from '@/account/apiConfig';

/** The user's own key for DashScope; empty without one. */
export const dashScopeKey = (): string => readApiConfig().alibabaCloudApiKey.trim();

/** The same for a component, which draws anew when the user sets it. */
export const useDashScopeKey = (): string =>
  useApiConfigStore(({ alibabaCloudApiKey }) => alibabaCloudApiKey.trim());
