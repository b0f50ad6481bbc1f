/*
 * Lets the editor's page write a Jianying draft through the host: find or pick a root, begin, send
 * the files, then commit or abort. getRoot and pickRoot enter the root they answer with in
 * offeredRoots, and begin accepts no other. The token from begin then ties the files to their
 * draft. A host's answer without success becomes an exception with its reason.
 */
import type { HostResult, ResultWith } from '@/common/results';
import { settingsKeys } from '@/common/settings';
import type { MediaFacet } from '@/platform/platformHost';
import { sendInPieces } from '@/storage/media/download/pieceSink';
import type { JianyingServices } from '../bridge/bridgeHost';

/** A studio without a window of its own has no folder dialog. */
export type DraftHost = Pick<
  MediaFacet,
  | 'jianyingDetectRoot'
  | 'jianyingBegin'
  | 'jianyingPutFile'
  | 'jianyingCommit'
  | 'jianyingAbort'
  | 'showItemInFolder'
> &
  Partial<Pick<MediaFacet, 'jianyingPickRoot'>>;

/**
 * Both are functions that the adapter asks again at each use, so it holds on to neither the host
 * nor the settings.
 */
interface DraftAdapterOptions {
  /** The host's drafts; nothing in the browser edition. */
  api(): DraftHost | undefined;
  /** Reading and writing never fail. */
  storage(): { read(key: string): string | null; write(key: string, value: string): unknown } | undefined;
}

/** The folders that the studio has found or the user has chosen. The editor's page may write nowhere else. */
const offeredRoots = new Set<string>();

/**
 * Gives the root back unchanged, so a caller can enter it and answer in one step. Null is not
 * entered.
 */
function offer(root: string | null): string | null {
  if (root) offeredRoots.add(root);
  return root;
}

const pickTitles = { jianying: '选择剪映草稿目录', saveAs: '选择草稿保存位置' };

function succeeded<Payload>(answer: ResultWith<Payload>): Payload {
  if (!answer.success) throw new Error(answer.error);
  return answer;
}

/**
 * For answers without a payload. The fallback also stands in for an empty error text.
 */
function check({ success, error }: HostResult, fallback?: string): void {
  if (!success) throw new Error(error || fallback);
}

export function createJianyingDraftAdapter({ api, storage }: DraftAdapterOptions): JianyingServices {
  // For calls that can't go on without a host. getRoot asks api first, so that it can answer
  // instead of failing.
  function host(): DraftHost {
    const found = api();
    if (!found) throw new Error('当前环境不支持导出剪映草稿，请使用Tavrel桌面版');
    return found;
  }

  return {
    async getRoot() {
      if (!api()) return { supported: false, root: null };
      // A remembered folder goes first, and then no detection runs. An empty text in the settings
      // counts as none.
      const root = storage()?.read(settingsKeys.cutDraftRoot) || (await host().jianyingDetectRoot());
      return { supported: true, root: offer(root) };
    },
    async pickRoot({ purpose }) {
      const { jianyingPickRoot } = host();
      if (!jianyingPickRoot) throw new Error('当前环境无法选择文件夹');
      const root = (await jianyingPickRoot({ title: pickTitles[purpose] })) || null;
      // A folder picked for saveAs is not remembered, but it is offered below like the other, so
      // begin accepts it.
      if (root && purpose === 'jianying') storage()?.write(settingsKeys.cutDraftRoot, root);
      return { root: offer(root) };
    },
    async begin(draft) {
      // The set is kept in memory, so after a reload the root has to come from getRoot or pickRoot
      // again, even if the settings still hold it.
      if (!offeredRoots.has(draft.root)) throw new Error('请重新选择草稿目录');
      return succeeded<{ token: string; draftDir: string; sep: string }>(await host().jianyingBegin(draft));
    },
    async putFile({ token, relPath, bytes: file }) {
      const { jianyingPutFile } = host();
      // The pieces of one file share its token and relPath. A piece that the host refuses makes
      // the whole call fail with the host's reason.
      await sendInPieces(new Blob([file]), (bytes, piece) =>
        jianyingPutFile({ token, relPath, bytes, piece }),
      );
    },
    commit: async draft => succeeded<{ path: string }>(await host().jianyingCommit(draft)),
    abort: async draft => check(await host().jianyingAbort(draft)),
    reveal: async ({ path }) => check(await host().showItemInFolder(path), '无法打开文件夹'),
  };
}
