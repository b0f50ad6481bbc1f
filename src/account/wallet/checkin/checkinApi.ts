/*
 * Reads a month's check-in status and performs the check-in through one client; both calls send
 * their arguments in the query, the POST included.
 */
import { createFamilyClient } from '../../familyClient';
import type { CheckinAward, CheckinStatus } from './records';

const request = createFamilyClient('Checkin', { language: 'zh-CN', proxyPostQuery: true });

export const checkinApi = {
  getStatus: (query: { month: string }) => request<CheckinStatus>('GET', '/api/user/checkin', { query }),
  doCheckin: (query: { turnstile?: string } = {}) =>
    request<CheckinAward>('POST', '/api/user/checkin', { query }),
};
