/*
 * Keeps the state of one work in a store and offers three ways to change it. `reload` starts from
 * nothing, `refresh` keeps what is shown, and `retryFull` asks again for the paid content alone.
 * The first two take a new number from a shared counter, and an answer is stored only if its
 * number is still the newest. Failures end up as texts in the state instead of being thrown to the
 * caller.
 */
import { createStore } from 'zustand';
import { errorCode, errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import type { MktWorkDetail } from '../../records';
import type { MktGatedContent } from '../../requests/content';

export interface WorkDetailState {
  detail: MktWorkDetail | null;
  /** The content that is paid for, once the viewer may have it. */
  full: MktGatedContent | null;
  isLoading: boolean;
  error: string | null;
  errorCode: string | null;
  fullError: string | null;
  refreshError: string | null;
}

/**
 * `isLoading` is true from the start, so the render before the first `reload` already counts as
 * loading.
 */
const empty: WorkDetailState = {
  detail: null,
  full: null,
  isLoading: true,
  error: null,
  errorCode: null,
  fullError: null,
  refreshError: null,
};

const goneText = '该作品当前无法查看：可能已下架、已删除，或竞价结束后不再公开展示';

interface Sources {
  fetchDetail(): Promise<MktWorkDetail>;
  fetchContent(): Promise<MktGatedContent>;
  /** Asks for the content beside the detail, at the first load only. */
  prefetchFull?: boolean;
  onLoaded?(detail: MktWorkDetail): void;
}

/** Loads one work. Whatever was asked last counts: a slow answer never replaces a newer one. */
export function createWorkLoader({ fetchDetail, fetchContent, prefetchFull = false, onLoaded }: Sources) {
  const store = createStore<WorkDetailState>(() => empty);
  // `latest` numbers reloads and refreshes together, while `loading` holds the number of the
  // newest reload. They are apart because a refresh may overtake a reload without taking over its
  // loading state.
  let latest = 0;
  let loading = 0;
  let prefetches = prefetchFull;

  async function readDetail(failure: string): Promise<MktWorkDetail> {
    const detail: unknown = await fetchDetail();
    // Only the record form and a string `id` are checked; the other fields are taken on trust by
    // the cast.
    if (!isRecord(detail) || typeof detail.id !== 'string')
      throw new Error(`${failure}（服务端响应格式异常）`);
    return detail as unknown as MktWorkDetail;
  }

  // The default runs only when no promise is passed, so a prefetched one is used instead of a
  // second request.
  async function loadContent(request: number, content = fetchContent()) {
    const change = await content.then(
      full => ({ full, fullError: null }),
      error => ({ full: null, fullError: errorMessage(error, '门控内容获取失败') }),
    );
    if (request === latest) store.setState(change);
  }

  async function reload() {
    const request = ++latest;
    loading = request;
    store.setState(empty);
    const content = prefetches ? fetchContent() : undefined;
    prefetches = false;
    // Without access nobody waits for the prefetched promise, and its failure would be an
    // unhandled rejection. `loadContent` still sees the failure, as it attaches to the original
    // promise.
    content?.catch(() => {});
    try {
      const detail = await readDetail('作品信息获取失败');
      if (request !== latest) return;
      store.setState({ detail });
      onLoaded?.(detail);
      if (detail.can_access_full) void loadContent(request, content);
    } catch (failure) {
      if (request !== latest) return;
      const code = errorCode(failure) ?? null;
      const error = code === 'NOT_FOUND' ? goneText : errorMessage(failure, '加载失败');
      store.setState({ error, errorCode: code });
    } finally {
      // With reload 1 and refresh 2, reload 1 still ends the loading. With reloads 1 and 2, the
      // first leaves that to the second.
      if (request === loading) store.setState({ isLoading: false });
    }
  }

  /** Reads the work again while it stays on the screen. */
  async function refresh() {
    const request = ++latest;
    store.setState({ refreshError: null });
    try {
      const detail = await readDetail('最新状态刷新失败');
      if (request !== latest) return;
      store.setState({ detail, error: null, errorCode: null });
      if (detail.can_access_full) await loadContent(request);
      else store.setState({ full: null, fullError: null });
    } catch (failure) {
      if (request === latest) store.setState({ refreshError: errorMessage(failure, '最新状态刷新失败') });
    }
  }

  // Does nothing without access. It borrows the current number, so a later reload or refresh makes
  // its answer void.
  function retryFull() {
    if (!store.getState().detail?.can_access_full) return;
    store.setState({ fullError: null });
    void loadContent(latest);
  }
  return { store, reload, refresh, retryFull };
}
