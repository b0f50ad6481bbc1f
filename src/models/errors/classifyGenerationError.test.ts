/*
 * Checks which class wins when code, text and status of a failure point to different ones.
 */
import { expect, it } from 'vitest';
import { makeTransportError } from '../transport/errors';
import { markOutcomeText } from '../transport/failure';
import { classifyGenerationError } from './classifyGenerationError';

const withStatus = (status: number) => Object.assign(new Error(), { status });

// The rows hold message, code, error and expected class. Some pin down the order of the checks: a
// text about quota outweighs 403, which alone would give AUTH, and a missing channel outweighs
// 503, which alone would give UPSTREAM_5XX.
it.each([
  ['', 'WATCHDOG_TIMEOUT_VIDEO', undefined, 'TIMEOUT'],
  ['', 'EMPTY_RESULT', undefined, 'EMPTY_RESULT'],
  ['user quota is not enough', undefined, withStatus(403), 'QUOTA'],
  ['no available channel for model', undefined, withStatus(503), 'NO_CHANNEL'],
  ['internal error', undefined, withStatus(504), 'TIMEOUT'],
  ['internal server error', undefined, withStatus(500), 'UPSTREAM_5XX'],
  [markOutcomeText('HTTP 502: Bad Gateway'), undefined, undefined, 'UPSTREAM_5XX'],
  ['too many requests', undefined, withStatus(429), 'RATE_LIMIT'],
  [makeTransportError('submit', 'ENOTFOUND').message, 'ENOTFOUND', undefined, 'NETWORK'],
  ['天上有云', undefined, undefined, 'UNKNOWN'],
])('counts a failure as what it is: %s %s', (message, code, error, expected) => {
  expect(classifyGenerationError(error, message, code)).toBe(expected);
});
