/*
 * Says for each bridge method how long the page waits for an answer and what its params must look
 * like. A check answers undefined when the params will do, otherwise the message of what is wrong.
 * Most checks come from `needs`, which has one message for the whole condition; those with a
 * message per field go through `firstFault`, where the order of the conditions decides which fault
 * is told. `isBridgeMethod` narrows a name that came from outside, so that it can be looked up in
 * the table.
 */
import { isRecord } from '../isRecord';
import { isFilledText, isText } from '../texts';
import type { BridgeMethod } from './methods';

/**
 * Values stay unknown because they come from the other side: each check has to test a field's type
 * before it uses the field.
 */
type Params = Record<string, unknown>;

/** Answers what is wrong with the params, or nothing. */
type Check = (params: Params) => string | undefined;

interface MethodRules {
  /**
   * Expects a record: the checks destructure their argument, which would throw on null or
   * undefined.
   */
  check: Check;
  /** How long the page waits for the answer. */
  timeoutMs: number;
  /** Params that are no record count as empty. */
  needsNoParams?: true;
}

const moment = 15_000;
const transfer = 10 * 60_000;
/** For the user, and for work that giving up wouldn't stop: a second try would write or pay twice. */
const day = 24 * 60 * 60_000;

/**
 * NaN and infinite numbers pass here, unlike in the test of `durationMs`, which uses
 * `Number.isFinite`.
 */
const isNumber = (value: unknown) => typeof value === 'number';
const isBoolean = (value: unknown) => typeof value === 'boolean';
/**
 * A typed array is neither of the two and is refused; its buffer has to be sent instead.
 */
const isFile = (value: unknown) => value instanceof ArrayBuffer || value instanceof Blob;
/**
 * With undefined among the allowed values a field becomes optional, as `kind` is in `assets.list`.
 */
const isOneOf = (value: unknown, ...allowed: unknown[]) => allowed.includes(value);

/** The message of the first condition that doesn't hold. */
const firstFault = (...conditions: [holds: boolean, message: string][]) =>
  conditions.find(([holds]) => !holds)?.[1];

const needs =
  (holds: (params: Params) => boolean, message: string): Check =>
  params =>
    holds(params) ? undefined : message;

/**
 * All conditions are worked out before the first fault is picked, so `destinations` falls back to
 * an empty record: taking fields from undefined would throw. Its own condition stands before those
 * on its fields, so a missing record is reported as such. `{ canvas: false }` without a
 * `devicePath` passes every test of types and fails only the last one, for want of a destination.
 */
const checkDelivery: Check = ({ bytes, filename, mimeType, durationMs, destinations }) => {
  const { canvas, devicePath } = isRecord(destinations) ? destinations : ({} as Params);
  return firstFault(
    [isFile(bytes), 'export.deliver 的 bytes 必须是 ArrayBuffer'],
    [isFilledText(filename), 'export.deliver 需要非空 filename'],
    [isFilledText(mimeType), 'export.deliver 需要非空 mimeType'],
    [
      durationMs === undefined || (Number.isFinite(durationMs) && Number(durationMs) >= 0),
      'export.deliver 的 durationMs 必须是非负有限数',
    ],
    [isRecord(destinations), 'export.deliver 需要 destinations 对象'],
    [isBoolean(canvas), 'export.deliver 的 destinations.canvas 必须是布尔'],
    [
      devicePath === undefined || isFilledText(devicePath),
      'export.deliver 的 destinations.devicePath 给了就必须是非空字符串',
    ],
    [
      canvas === true || devicePath !== undefined,
      'export.deliver 至少要有一个目的地（canvas 或 devicePath）',
    ],
  );
};

/**
 * The `Record` type makes the compiler ask for an entry as soon as `BridgeMethods` gains a method.
 * What waits for the user's choice, such as `ui.confirm` or `export.pickSavePath`, needs `day`: a
 * shorter limit would end the request while the dialog is still open.
 */
export const bridgeMethodTable: Record<BridgeMethod, MethodRules> = {
  'ui.toast': {
    timeoutMs: moment,
    check: needs(
      ({ type, message }) => isOneOf(type, 'success', 'error', 'info', 'warning') && isText(message),
      'ui.toast 需要 { type: success|error|info|warning, message: string }',
    ),
  },
  'ui.confirm': {
    timeoutMs: day,
    check: needs(({ message }) => isText(message), 'ui.confirm 需要 { message: string }'),
  },
  'telemetry.op': {
    timeoutMs: moment,
    check: needs(
      ({ featureKey, action, ok }) => isText(featureKey) && isText(action) && isBoolean(ok),
      'telemetry.op 需要 { featureKey: string, action: string, ok: boolean }',
    ),
  },
  'error.report': {
    timeoutMs: moment,
    check: needs(
      ({ message, source }) => isText(message) && isText(source),
      'error.report 需要 { source: string, message: string }',
    ),
  },
  'workbench.close': {
    timeoutMs: moment,
    check: needs(
      ({ requestId, confirmed }) => isNumber(requestId) && isBoolean(confirmed),
      'workbench.close 需要 { requestId: number, confirmed: boolean }',
    ),
  },
  'sounds.search': {
    timeoutMs: moment,
    check: needs(
      ({ query, page }) => isText(query) && isNumber(page),
      'sounds.search 需要 { query: string, page: number }',
    ),
  },
  'assets.list': {
    timeoutMs: transfer,
    needsNoParams: true,
    check: needs(
      ({ kind }) => isOneOf(kind, undefined, 'image', 'video', 'audio'),
      'assets.list 的 kind 只能是 image|video|audio',
    ),
  },
  'assets.fetch': {
    timeoutMs: transfer,
    check: needs(({ id }) => isFilledText(id), 'assets.fetch 需要 { id: 非空字符串 }'),
  },
  'canvas.listMedia': { timeoutMs: transfer, needsNoParams: true, check: () => undefined },
  'canvas.fetch': {
    timeoutMs: transfer,
    check: needs(({ nodeId }) => isFilledText(nodeId), 'canvas.fetch 需要 { nodeId: 非空字符串 }'),
  },
  'export.pickSavePath': {
    timeoutMs: day,
    check: needs(
      ({ filename, extension }) => isFilledText(filename) && isFilledText(extension),
      'export.pickSavePath 需要 { filename: 非空字符串, extension: 非空字符串 }',
    ),
  },
  'export.deliver': { timeoutMs: day, check: checkDelivery },
  transcribe: {
    timeoutMs: day,
    // Both conditions on `bytes` are evaluated whatever the first one finds, so the second repeats
    // the `instanceof`: reading `byteLength` of undefined would throw. A Blob is refused here,
    // unlike in `export.deliver`.
    check: ({ bytes, mimeType, filename }) =>
      firstFault(
        [bytes instanceof ArrayBuffer, 'transcribe 的 bytes 必须是 ArrayBuffer'],
        [bytes instanceof ArrayBuffer && bytes.byteLength > 0, 'transcribe 的 bytes 不能为空'],
        [isFilledText(mimeType), 'transcribe 需要非空 mimeType'],
        [isFilledText(filename), 'transcribe 需要非空 filename'],
      ),
  },
  'jianying.getRoot': { timeoutMs: moment, needsNoParams: true, check: () => undefined },
  'jianying.pickRoot': {
    timeoutMs: day,
    check: needs(
      ({ purpose }) => isOneOf(purpose, 'jianying', 'saveAs'),
      'jianying.pickRoot 需要 { purpose: "jianying" | "saveAs" }',
    ),
  },
  'jianying.begin': {
    timeoutMs: transfer,
    check: needs(
      ({ root, draftName }) => isFilledText(root) && isFilledText(draftName),
      'jianying.begin 需要 { root: 非空字符串, draftName: 非空字符串 }',
    ),
  },
  'jianying.putFile': {
    timeoutMs: day,
    // Takes a Blob as well as an ArrayBuffer, and files of no bytes: only the kind of `bytes` is
    // tested, not its length.
    check: ({ token, relPath, bytes }) =>
      firstFault(
        [isFilledText(token), 'jianying.putFile 需要非空 token'],
        [isFilledText(relPath), 'jianying.putFile 需要非空 relPath'],
        [isFile(bytes), 'jianying.putFile 的 bytes 必须是 ArrayBuffer'],
      ),
  },
  'jianying.commit': {
    timeoutMs: transfer,
    check: needs(
      ({ token, draftContent, draftMeta }) => [token, draftContent, draftMeta].every(isFilledText),
      'jianying.commit 需要 { token, draftContent, draftMeta: 非空字符串 }',
    ),
  },
  'jianying.abort': {
    timeoutMs: transfer,
    check: needs(({ token }) => isFilledText(token), 'jianying.abort 需要 { token: 非空字符串 }'),
  },
  'jianying.reveal': {
    timeoutMs: moment,
    check: needs(({ path }) => isFilledText(path), 'jianying.reveal 需要 { path: 非空字符串 }'),
  },
};

/**
 * `Object.hasOwn` rather than `in`, which would also accept inherited names such as `toString` and
 * lead to something that has no `check`.
 */
export const isBridgeMethod = (name: unknown): name is BridgeMethod =>
  typeof name === 'string' && Object.hasOwn(bridgeMethodTable, name);
