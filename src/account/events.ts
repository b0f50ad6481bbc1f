import type { ApiProvider } from './apiConfig';

export type SettingsTab = 'api' | 'theme' | 'models' | 'storage' | 'update';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** The user chose another API provider; `current_api_provider` holds it. */
    orvex_api_provider_changed: undefined;
    /** Somebody is logged in, and no gateway key could be got for them. */
    orvex_gateway_key_missing: undefined;
    /** The login is no longer valid, and the user wants to renew it. */
    orvex_request_relogin: undefined;
    /** Opens the settings window; without a page, on the one that it showed last. */
    orvex_open_settings: { tab?: SettingsTab; provider?: ApiProvider } | undefined;
  }
}
