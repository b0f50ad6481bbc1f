import { installationAddresses } from '@/common/installation';

/** The account site as the texts of the login call it. */
export const accountSiteName = 'Tavrel';

/** Where the page reaches the account site. */
export const accountSiteBaseUrl = (): string => installationAddresses().accountSite;

export const topupPage = (): string => `${accountSiteBaseUrl()}/console/topup`;

/** Where earnings are paid out. */
export const withdrawalPage = (): string => `${accountSiteBaseUrl()}/console/withdraw`;

export const registrationPage = (): string => `${accountSiteBaseUrl()}/register`;
