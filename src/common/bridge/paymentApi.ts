import type { GatewayEnvelope } from '../results';

/** The HTTP status and the site's envelope. Status 0: no answer arrived, and `body.message` says why. */
export interface PaymentAnswer<Data = unknown> {
  statusCode: number;
  body: GatewayEnvelope<Data> | null;
}

/** What the account site offers, and how it shows money. */
export interface SiteStatus {
  quota_display_type?: string;
  quota_per_unit?: number;
  usd_exchange_rate?: number;
  custom_currency_symbol?: string;
  custom_currency_exchange_rate?: number;
  /** Money due for one unit of top-up, before discount. */
  price?: number;
  wechat_mp_login_enabled?: boolean;
  wechat_oauth?: boolean;
  sms_login_enabled?: boolean;
  user_agreement_enabled?: boolean;
  privacy_policy_enabled?: boolean;
  secret_code_enabled?: boolean;
  phone_binding_required?: boolean;
}

export interface TopupInfo {
  enable_lakala_topup: boolean;
  amount_options: number[];
  min_topup: number;
  /** Price factors by amount; 1 is no discount. */
  discount: Record<string, number>;
}

export interface TopupOrder {
  trade_no: string;
  /** The text of the QR code. */
  qr_code: string;
  /** Seconds. */
  pay_valid_time: number;
}

export interface TopupOrderState {
  /** "success", "failed", or anything else while the payment is pending. */
  status: string;
  /** The site's own word for a failure. */
  order_status?: string;
}

declare module './api' {
  interface HostApi {
    paymentGetStatus(): Promise<PaymentAnswer<SiteStatus>>;
    paymentGetTopupInfo(accountId: string, cookieHeader: string): Promise<PaymentAnswer<TopupInfo>>;
    /** `data` is the money due for the amount. */
    paymentQuoteAmount(
      accountId: string,
      cookieHeader: string,
      amount: number,
    ): Promise<PaymentAnswer<number | string>>;
    paymentCmbPay(
      accountId: string,
      cookieHeader: string,
      amount: number,
    ): Promise<PaymentAnswer<TopupOrder>>;
    paymentCmbOrderQuery(
      accountId: string,
      cookieHeader: string,
      tradeNo: string,
    ): Promise<PaymentAnswer<TopupOrderState>>;
    paymentLakalaPay(
      accountId: string,
      cookieHeader: string,
      amount: number,
    ): Promise<PaymentAnswer<TopupOrder>>;
    paymentLakalaOrderQuery(
      accountId: string,
      cookieHeader: string,
      tradeNo: string,
    ): Promise<PaymentAnswer<TopupOrderState>>;
    /** `data` is the text in markdown: the user agreement for "user", else the privacy policy. */
    legalGetAgreement(type: 'user' | 'privacy'): Promise<PaymentAnswer<string>>;
  }
}
