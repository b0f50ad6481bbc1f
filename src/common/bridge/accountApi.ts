import type { HostResult, ResultWith } from '../results';
import type { CaptchaAnswer } from './gatewayApi';

/** What an account holds; a part is missing when the site didn't answer it. */
export interface AccountOverview {
  self?: {
    id: number;
    username: string;
    quota: number;
    used_quota: number;
    phone: string;
    email: string;
    wechat_id: string;
  };
  extra?: {
    invitee_count: number;
    /** Unix seconds. */
    created_time: number;
  };
}

/** A proven account: its overview as the site gives it, and the proof that deactivating it needs. */
export interface AccountVerification {
  overview: AccountOverview;
  ticket: string;
}

export type VerificationAnswer = ResultWith<{ data: AccountVerification }>;

export type InspectionScanStatus = 'pending' | 'scanned' | 'authorized' | 'confirmed' | 'failed' | 'expired';

declare module './api' {
  interface HostApi {
    accountInspectPassword(
      accountId: string,
      cookieHeader: string,
      account: string,
      password: string,
      captcha?: CaptchaAnswer,
    ): Promise<VerificationAnswer>;
    accountInspectSmsSend(
      accountId: string,
      cookieHeader: string,
      phone: string,
      captcha?: CaptchaAnswer,
    ): Promise<ResultWith<{ message: string }>>;
    accountInspectSms(
      accountId: string,
      cookieHeader: string,
      phone: string,
      code: string,
    ): Promise<VerificationAnswer>;
    accountInspectWeChatCreate(
      accountId: string,
      cookieHeader: string,
    ): Promise<ResultWith<{ scene: string; qrUrl: string }>>;
    /** `data` comes with "confirmed", `message` with "failed". */
    accountInspectWeChatPoll(
      accountId: string,
      cookieHeader: string,
      scene: string,
    ): Promise<ResultWith<{ status: InspectionScanStatus; data?: AccountVerification }>>;
    /** `code` "REAUTH_REQUIRED" asks for a fresh verification. */
    accountInspectDeactivate(
      accountId: string,
      cookieHeader: string,
      ticket: string,
    ): Promise<ResultWith<{ selfDeactivated: boolean }>>;
    accountSelfOverview(
      accountId: string,
      cookieHeader: string,
    ): Promise<ResultWith<{ data: AccountOverview }>>;
    accountSelfDelete(accountId: string, cookieHeader: string): Promise<ResultWith<{ message: string }>>;

    /** Tells the host whose requests it makes; an empty id changes nothing. */
    setAccountId(accountId: string): Promise<HostResult>;
    clearAccountId(): Promise<HostResult>;
  }
}
