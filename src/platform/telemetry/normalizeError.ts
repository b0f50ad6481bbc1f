/*
 * Reduces anything thrown to a short name, message and stack position for a report. A value that
 * isn't an object becomes `NonError`, with its text as the message.
 */
import { textForOthers } from '@/common/redact';

export interface NormalizedError {
  name: string;
  message: string;
  /** "function@file:line:column" of the stack's top. */
  frame: string;
}

function frameOf(stack: unknown): string {
  const line =
    String(stack ?? '')
      .split('\n')
      .find(text => /^\s*at .*:\d+:\d+\)?$/.test(text)) ?? '';
  const caller = /at (?:async )?([\w$.]+) \(/.exec(line)?.[1] ?? '-';
  const place = /([^\\/\s(]+?)(?:\?[^:]*)?(:\d+:\d+)\)?$/.exec(line);
  return place ? `${caller}@${place[1]}${place[2]}`.slice(0, 120) : '-';
}

/** Anything that was thrown, as far as a report may tell it. */
export function normalizeError(value: unknown): NormalizedError {
  const isObject = typeof value === 'object' && value !== null;
  const {
    name,
    message = '',
    stack,
  } = (isObject ? value : { name: 'NonError', message: value }) as Partial<Error>;
  // Masked before the cut to 160, which could otherwise leave a piece of a secret too short to be
  // recognised.
  const masked = textForOthers(String(message).slice(0, 2000));
  return {
    name: ((typeof name === 'string' && name) || 'Error').replace(/[^\w.$]/g, '_').slice(0, 64),
    message: masked.replace(/\s+/g, ' ').trim().slice(0, 160).trim() || '-',
    frame: frameOf(stack),
  };
}
