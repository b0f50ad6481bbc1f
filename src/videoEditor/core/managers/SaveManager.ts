import { createListeners } from '@/common/listeners';
import { toast } from '../../ui/toast';
import type { EditorCore } from '../EditorCore';

const LONGEST_RETRY_MS = 15_000;
const FAILURE_TOAST_ID = 'autosave-failed';

/** Saves the open project a moment after its last change, and goes on trying until that has worked. */
export class SaveManager {
  private readonly editor: EditorCore;
  private readonly debounceMs: number;
  private isPaused = false;
  private hasPendingSave = false;
  private runningSave?: Promise<void>;
  private failuresInARow = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private subscriptions: (() => void)[] = [];
  private readonly otherWrites = new Set<Promise<unknown>>();
  private readonly flushListeners = createListeners();
  /** The last call for whoever holds something back from the project. */
  readonly beforeFlush = this.flushListeners.add;

  constructor({ editor, debounceMs = 800 }: { editor: EditorCore; debounceMs?: number }) {
    this.editor = editor;
    this.debounceMs = debounceMs;
  }

  start(): void {
    if (this.subscriptions.length > 0) return;
    const { scenes, timeline } = this.editor;
    this.subscriptions = [scenes, timeline].map(manager => manager.subscribe(() => this.markDirty()));
  }

  /** From now on only `flush` saves. */
  stop(): void {
    for (const unsubscribe of this.subscriptions.splice(0)) unsubscribe();
    clearTimeout(this.timer);
  }

  pause(): void {
    this.isPaused = true;
  }

  resume(): void {
    this.isPaused = false;
    this.queueSave();
  }

  markDirty({ force = false }: { force?: boolean } = {}): void {
    if (this.isPaused && !force) return;
    this.hasPendingSave = true;
    this.queueSave();
  }

  getIsDirty(): boolean {
    return this.hasPendingSave || this.runningSave !== undefined || this.otherWrites.size > 0;
  }

  /** Fails when the project couldn't be stored. */
  async flush(): Promise<void> {
    this.editor.project.getActive();
    this.flushListeners.call();
    this.hasPendingSave = true;
    while (this.runningSave) await this.runningSave.catch(() => {});
    await this.saveNow();
  }

  /** Work that stores something beside the project's record, like a clip's file. The cut isn't safe until it ends. */
  track<Result>(work: Promise<Result>): Promise<Result> {
    const forget = () => this.otherWrites.delete(work);
    this.otherWrites.add(work);
    work.then(forget, forget);
    return work;
  }

  /** Waits for all tracked work, however it ends. */
  async settleTrackedWork(): Promise<void> {
    while (this.otherWrites.size > 0) await Promise.allSettled(this.otherWrites);
  }

  private queueSave(delayMs = this.debounceMs): void {
    if (this.runningSave || !this.hasPendingSave || this.subscriptions.length === 0) return;
    clearTimeout(this.timer);
    // The failure has been shown, and the next try queued.
    this.timer = setTimeout(() => this.saveNow().catch(() => {}), delayMs);
  }

  private async saveNow(): Promise<void> {
    const { project } = this.editor;
    const isReady =
      project.getActiveOrNull() && !project.getIsLoading() && !project.getMigrationState().isMigrating;
    if (this.runningSave || !this.hasPendingSave || !isReady) return;
    clearTimeout(this.timer);
    this.hasPendingSave = false;
    this.runningSave = this.write().finally(() => {
      this.runningSave = undefined;
      this.queueSave(Math.min(this.debounceMs * 2 ** this.failuresInARow, LONGEST_RETRY_MS));
    });
    await this.runningSave;
  }

  private async write(): Promise<void> {
    try {
      await this.editor.project.saveCurrentProject();
    } catch (error) {
      this.hasPendingSave = true;
      if (this.failuresInARow++ === 0)
        toast.error('剪辑保存失败', {
          id: FAILURE_TOAST_ID,
          description: '正在自动重试。请先不要关闭，并检查磁盘空间。',
        });
      throw error;
    }
    if (this.failuresInARow > 0) toast.success('剪辑已保存', { id: FAILURE_TOAST_ID });
    this.failuresInARow = 0;
  }
}
