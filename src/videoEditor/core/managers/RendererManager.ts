import { downloadBlob } from '@/common/downloadBlob';
import { errorMessage } from '@/common/errors';
import type { ExportRequest } from '../../export/engine/exportCut';
import type { Cut } from '../../export/engine/pictures/painter';
import { editorLog } from '../../log';
import type { ExportResult, SnapshotResult } from '../../model/exports';
import type { RootNode } from '../../render/tree/nodes';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

type Outcome = { success: true } | { success: false; error: string };

function failure(what: string, error: unknown, fallback = '未知错误'): { success: false; error: string } {
  editorLog.error(what, error);
  return { success: false, error: errorMessage(error, fallback) };
}

/** The preview's render tree, and all that leaves the editor as a file: exports and snapshots, which never reject. */
export class RendererManager extends Notifier {
  private degraded = false;
  private renderTree: RootNode | null = null;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  /** The tree that the preview draws. */
  getRenderTree(): RootNode | null {
    return this.renderTree;
  }

  setRenderTree({ renderTree }: { renderTree: RootNode | null }): void {
    this.renderTree = renderTree;
    this.notify();
  }

  /** Whether the page lacks WebGL2: frames are composed in 2D then. */
  get isDegraded(): boolean {
    return this.degraded;
  }

  setDegraded(isDegraded: boolean): void {
    if (isDegraded === this.degraded) return;
    this.degraded = isDegraded;
    this.notify();
  }

  async exportProject(request: ExportRequest): Promise<ExportResult> {
    const cut = this.readCut();
    if (!cut) return { success: false, error: '没有活动项目' };
    if (cut.duration === 0) return { success: false, error: '项目为空' };
    try {
      // The muxers and encoders load with the first export.
      const { exportCut } = await import('../../export/engine/exportCut');
      return await exportCut(cut, request);
    } catch (error) {
      return failure('Export failed:', error, '未知的导出错误');
    }
  }

  /** The frame at the playhead as a PNG file. */
  async createSnapshot(): Promise<SnapshotResult> {
    const { project, timeline } = this.editor;
    const cut = this.readCut();
    if (!cut) return { success: false, error: '没有可截取的项目或场景' };
    if (cut.duration === 0) return { success: false, error: '项目为空' };
    const { name } = project.getActive().metadata;
    const time = timeline.getShownFrameTime();
    try {
      const { takeSnapshot } = await import('../../export/engine/snapshot');
      return { success: true, ...(await takeSnapshot({ cut, name, time })) };
    } catch (error) {
      return failure('Snapshot capture failed:', error);
    }
  }

  async saveSnapshot(): Promise<Outcome> {
    const snapshot = await this.createSnapshot();
    if (!snapshot.success) return snapshot;
    await downloadBlob(snapshot.blob, snapshot.filename);
    return { success: true };
  }

  async copySnapshot(): Promise<Outcome> {
    if (typeof ClipboardItem === 'undefined' || !navigator.clipboard?.write) {
      return { success: false, error: '此浏览器不支持将图片复制到剪贴板' };
    }
    const snapshot = await this.createSnapshot();
    if (!snapshot.success) return snapshot;
    try {
      await navigator.clipboard.write([new ClipboardItem({ [snapshot.blob.type]: snapshot.blob })]);
      return { success: true };
    } catch (error) {
      return failure('Copy snapshot failed:', error);
    }
  }

  private readCut(): Cut | null {
    const { media, project, timeline } = this.editor;
    const settings = project.getActiveOrNull()?.settings;
    const tracks = timeline.getFilm();
    if (!settings || !tracks) return null;
    return { settings, tracks, mediaAssets: media.getAssets(), duration: timeline.getFilmDuration() };
  }
}
