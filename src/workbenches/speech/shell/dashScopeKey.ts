import { readApiConfig } from '@/account/apiConfig';

/** The user's own key for DashScope; empty without one. */
export const dashScopeKey = (): string => readApiConfig().alibabaCloudApiKey.trim();
