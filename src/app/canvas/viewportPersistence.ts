import type { DocumentStore } from '@/canvas/model/documentStore';
import type { CanvasViewport, Size } from '@/canvas/model/records';
import { listen } from '@/common/listen';
import { readJsonSetting, settingsPrefixes, writeJsonSetting } from '@/common/settings';
import { together } from '@/common/together';

/** The part of the canvas that was on screen, and the size of the screen. */
export interface CanvasViewportRecord extends CanvasViewport, Size {}

const pauseMs = 150;

const viewportKey = (projectId: string) => `${settingsPrefixes.canvasViewport}${projectId}` as const;

function isViewportRecord(value: unknown): value is CanvasViewportRecord {
  const record = (value ?? {}) as Record<string, unknown>;
  return ['x', 'y', 'zoom', 'width', 'height'].every(field => Number.isFinite(record[field]));
}

/** Where the user left a project; nothing for a project that was never looked at. */
export function readViewport(projectId: string): CanvasViewport | undefined {
  const record = readJsonSetting<CanvasViewportRecord | undefined>(
    viewportKey(projectId),
    isViewportRecord,
    undefined,
  );
  return record && { x: record.x, y: record.y, zoom: record.zoom };
}

interface ViewportPersistenceOptions {
  document: Pick<DocumentStore, 'viewport' | 'setViewport' | 'subscribe'>;
  /** Answers nothing while no project is open. */
  currentProjectId(): string | undefined;
}

/** Remembers for each project where the user looks at its canvas. */
export function startViewportPersistence({ document, currentProjectId }: ViewportPersistenceOptions) {
  let waiting: { projectId: string; viewport: CanvasViewport } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function writeNow() {
    clearTimeout(timer);
    if (!waiting) return;
    const { projectId, viewport } = waiting;
    waiting = undefined;
    writeJsonSetting(viewportKey(projectId), {
      ...viewport,
      width: window.innerWidth,
      height: window.innerHeight,
    } satisfies CanvasViewportRecord);
  }

  function follow() {
    const projectId = currentProjectId();
    // The canvas belongs to another project now.
    if (waiting?.projectId !== projectId) writeNow();
    if (projectId === undefined) return;
    waiting = { projectId, viewport: document.viewport };
    clearTimeout(timer);
    timer = setTimeout(writeNow, pauseMs);
  }

  return {
    /** Goes where the user left the project that has just opened. */
    restore() {
      const projectId = currentProjectId();
      if (projectId === undefined) return;
      // The canvas came with a viewport that nobody has chosen.
      if (waiting?.projectId === projectId) waiting = undefined;
      const viewport = readViewport(projectId);
      if (viewport) document.setViewport(viewport);
    },
    stop: together(
      writeNow,
      document.subscribe('viewport', follow),
      listen(window, ['pagehide', 'beforeunload'], writeNow),
    ),
  };
}
