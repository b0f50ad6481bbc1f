import type { GatewayUser } from './bridge/gatewayApi';

/** Whether a login's answer holds a user that can be stored as logged in. */
export function isUsableUserRecord(value: unknown): value is GatewayUser {
  return typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'number';
}
