/*
 * Lists and fetches media over the bridge and words the problems that arise. Two thin fetchers,
 * one for the library and one for the canvas, share a loop that collects files and failures side
 * by side. The resulting outcome goes to `describeFetchProblems`, which turns it into one message
 * for the user. Errors while listing are left to the caller, whereas errors while fetching become
 * part of the outcome.
 */
import type {
  BridgeParams,
  HostCanvasItem,
  HostMediaKind,
  LibraryMediaItem,
} from '@/common/cutBridge/methods';
import { bridgeErrorMessage, type WorkbenchBridge } from '../../../bridge/bridgeClient';
import { assetsLog } from '../log';

export interface FetchFailure {
  id: string;
  /**
   * Missing when the caller gave no way to name the item or doesn't know its name.
   */
  name?: string;
  message: string;
}

export interface FetchOutcome {
  files: File[];
  failures: FetchFailure[];
}

type Bridge = WorkbenchBridge | undefined;
type NameOf = (id: string) => string | undefined;

export type FetchFiles = (bridge: Bridge, ids: readonly string[], nameOf?: NameOf) => Promise<FetchOutcome>;

/** Fetches one item after another; one that fails doesn't stop the others. */
export async function fetchBridgeFiles<Method extends 'assets.fetch' | 'canvas.fetch'>({
  bridge,
  method,
  ids,
  paramsOf,
  fallbackMessage,
  nameOf,
}: {
  bridge: Bridge;
  method: Method;
  ids: readonly string[];
  paramsOf: (id: string) => BridgeParams<Method>;
  fallbackMessage: string;
  nameOf?: NameOf;
}): Promise<FetchOutcome> {
  const outcome: FetchOutcome = { files: [], failures: [] };
  // Without a bridge both lists stay empty. `describeFetchProblems` still reports that as a
  // failure, because no file came.
  if (!bridge) return outcome;
  // Files keep the order of the ids, but failed ones leave no gap: a file's index needn't match
  // that of its id.
  for (const id of ids) {
    try {
      const { bytes, filename, mimeType } = await bridge.call(method, paramsOf(id));
      outcome.files.push(new File([bytes], filename, { type: mimeType }));
    } catch (error) {
      assetsLog.warn(`${method} failed for ${id}`, error);
      outcome.failures.push({
        id,
        name: nameOf?.(id),
        message: bridgeErrorMessage(error) ?? fallbackMessage,
      });
    }
  }
  return outcome;
}

export async function listLibraryMedia(bridge: Bridge, kind?: HostMediaKind): Promise<LibraryMediaItem[]> {
  // Without a bridge the list is empty. A call that fails rejects here, which lets the picker tell
  // a failure from an empty library.
  return (await bridge?.call('assets.list', kind ? { kind } : {}))?.assets ?? [];
}

export async function listCanvasMedia(bridge: Bridge): Promise<HostCanvasItem[]> {
  return (await bridge?.call('canvas.listMedia', {}))?.items ?? [];
}

export const fetchLibraryFiles: FetchFiles = (bridge, ids, nameOf) =>
  fetchBridgeFiles({
    bridge,
    method: 'assets.fetch',
    ids,
    paramsOf: id => ({ id }),
    fallbackMessage: '素材读取失败',
    nameOf,
  });

export const fetchCanvasFiles: FetchFiles = (bridge, ids, nameOf) =>
  fetchBridgeFiles({
    bridge,
    method: 'canvas.fetch',
    ids,
    // On the canvas an item is known by its node, so the same string travels under another key.
    paramsOf: nodeId => ({ nodeId }),
    fallbackMessage: '画布素材读取失败',
    nameOf,
  });

const MAX_NAMED_FAILURES = 3;

function summarizeFailures(failures: readonly FetchFailure[]): string {
  // The name is added only where the message lacks it: "a.png" with "超时" gives "a.png（超时）".
  const lines = failures.map(({ name, message }) =>
    name && !message.includes(name) ? `${name}（${message}）` : message,
  );
  // Five failures give the first three, joined by "；" and followed by " 等"; exactly three get no
  // such ending.
  return lines.slice(0, MAX_NAMED_FAILURES).join('；') + (lines.length > MAX_NAMED_FAILURES ? ' 等' : '');
}

/** What to tell the user about the items that didn't come; nothing when all did. */
export function describeFetchProblems(
  { files, failures }: FetchOutcome,
  source: '资产库' | '画布',
): string | undefined {
  const summary = summarizeFailures(failures);
  // Decided by the files and not by the failures. With no failure to cite, the summary is empty
  // and the colon goes with it.
  if (files.length === 0) return `无法从${source}读取所选素材${summary && `：${summary}`}`;
  return failures.length > 0 ? `有 ${failures.length} 个素材无法读取，已跳过：${summary}` : undefined;
}
