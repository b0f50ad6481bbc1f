import type { ApiProvider } from './apiConfig';

export type SettingsTab = 'api' | 'theme' | 'models' | 'storage' | 'update';

declare module '@/common/windowEvents' {
  interface WindowEvents {
    /** The user chose another API provider; `current_api_provider` holds it. Heard outside the studio. */
    orvex_api_provider_changed: undefined;
    /** Somebody is logged in, and no gateway key could be got for them. */
    orvex_gateway_key_missing: undefined;
    /** The login is no longer valid, and the user wants to renew it. */
    orvex_request_relogin: undefined;
    /** Money came or went: whatever shows the balance reads it again. Sent by `announceBalanceChange`. */
    orvex_balance_changed: undefined;
    orvex_checkin_done: undefined;
    /** Share rebates were earned or claimed. */
    orvex_rebates_changed: undefined;
    orvex_open_topup: undefined;
    orvex_open_checkin: undefined;
    orvex_open_account_security: undefined;
    /** Opens the claim dialog; the rebate `splitId` is claimed at once. */
    orvex_open_rebates: { splitId?: string } | undefined;
    /** A section that the hub doesn't have opens its overview. */
    orvex_open_account_hub: { section?: string; tab?: string } | undefined;
    /** Opens the settings window; without a page, on the one that it showed last. */
    orvex_open_settings: { tab?: SettingsTab; provider?: ApiProvider } | undefined;
  }
}
