import { sameConnectionsIgnoringSelection, sameNodesIgnoringTransient } from '@/canvas/model/contentChange';
import type { DocumentStore } from '@/canvas/model/documentStore';
import { deferWhileGesturing } from '@/canvas/model/quality/deferWhileGesturing';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { every } from '@/common/every';
import type { LoadBaseline, OpenProjectState } from '@/projects/open/openProject';

type OpenProject = Pick<OpenProjectState, 'project' | 'baseline'>;

const pauseMs = 2000;
const checkMs = 30_000;

/** A canvas at one moment. The lists are never changed in place. */
interface Content {
  projectId: string;
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

export interface AutosaveOptions {
  document: Pick<DocumentStore, 'nodes' | 'connections' | 'subscribe'>;
  openProject: {
    getState(): OpenProject;
    subscribe(listener: (now: OpenProject, before: OpenProject) => void): () => void;
  };
  /** True when everything was saved. */
  save(): Promise<boolean>;
  isReadonly?(): boolean;
}

export interface Autosave {
  hasUnsavedChanges(projectId: string): boolean;
  /** True only when the canvas was really stored: a project that is read-only is not. */
  saveNow(): Promise<boolean>;
  stop(): void;
}

function isSameContent(a: Content, b: Content): boolean {
  return (
    a.projectId === b.projectId &&
    sameNodesIgnoringTransient(a.nodes, b.nodes) &&
    sameConnectionsIgnoringSelection(a.connections, b.connections)
  );
}

/** Saves the open project soon after each change, and looks now and then whether something was missed. */
export function startAutosave({
  document,
  openProject,
  save,
  isReadonly = peekCanvasReadonly,
}: AutosaveOptions): Autosave {
  let seen: (Content & { baseline: LoadBaseline | null }) | undefined;
  let saved: Content | undefined;
  /** Saves are numbered, since in the browser edition they overlap: each waits for the cloud. */
  let lastSave = 0;
  /** An older one tells nothing new about `saved`. */
  let savedBy = 0;
  /** A change has been seen, and its save has not begun. */
  let isDue = false;
  let cancelSoon: (() => void) | undefined;
  let cancelMissed = () => {};

  function currentContent(): Content | undefined {
    const { project } = openProject.getState();
    const { nodes, connections } = document;
    return project ? { projectId: project.id, nodes, connections } : undefined;
  }

  async function saveNow() {
    const content = currentContent();
    if (!content) return false;
    const number = ++lastSave;
    // A read-only project isn't stored, although nothing has failed.
    const wasReadonly = isReadonly();
    const isStored = (await save().catch(() => false)) && !wasReadonly;
    if (isStored && number > savedBy) {
      saved = content;
      savedBy = number;
    }
    return isStored;
  }

  function saveSoon() {
    let cancelDeferred = () => {};
    const timer = setTimeout(() => {
      cancelDeferred = deferWhileGesturing(() => {
        isDue = false;
        return saveNow();
      });
    }, pauseMs);
    return () => {
      clearTimeout(timer);
      cancelDeferred();
    };
  }

  /** Whether there is something new since the last look. */
  function takeNote(content: Content): boolean {
    const { baseline } = openProject.getState();
    const last = seen;
    seen = { ...content, baseline };
    if (last?.projectId === content.projectId && last.baseline === baseline) {
      return !isSameContent(last, content);
    }
    const isAsLoaded =
      baseline?.projectId === content.projectId &&
      !baseline.mustSave &&
      baseline.nodes === content.nodes &&
      baseline.connections === content.connections;
    saved = isAsLoaded ? content : undefined;
    // Saves that still run hold the earlier content. A save that has changed the canvas itself left it as it is stored.
    savedBy = lastSave;
    isDue = false;
    return !isAsLoaded;
  }

  function look() {
    if (isStopped) return;
    isLookDue = false;
    const content = currentContent();
    if (!content) seen = undefined;
    // Dragging goes on for a while: the drop is looked at.
    if (!content || isReadonly() || content.nodes.some(node => node.dragging)) return stopWaiting();
    const isNew = takeNote(content);
    // A change without new content, such as a selection, leaves a waiting save alone.
    if (isNew || !isDue) stopWaiting();
    isDue ||= isNew;
    if (isDue) cancelSoon ??= saveSoon();
  }

  function stopWaiting() {
    cancelSoon?.();
    cancelSoon = undefined;
  }

  /** One look for all that changes together: a project comes with its canvas. */
  let isLookDue = false;
  let isStopped = false;
  function lookSoon() {
    if (!isLookDue) queueMicrotask(look);
    isLookDue = true;
  }
  /** Only another project or baseline counts: save status and times change with each save. */
  function noticeOpening(now: OpenProject, before: OpenProject) {
    if (now.project?.id !== before.project?.id || now.baseline !== before.baseline) lookSoon();
  }

  function saveMissed() {
    const content = currentContent();
    if (!content || isReadonly() || (saved && isSameContent(saved, content))) return;
    cancelMissed();
    cancelMissed = deferWhileGesturing(saveNow);
  }

  const stops = [
    document.subscribe('nodes', lookSoon),
    document.subscribe('connections', lookSoon),
    openProject.subscribe(noticeOpening),
    every(checkMs, saveMissed),
    stopWaiting,
    () => cancelMissed(),
  ];
  lookSoon();

  return {
    saveNow,
    hasUnsavedChanges(projectId) {
      const content = currentContent();
      return content?.projectId === projectId && !(saved && isSameContent(saved, content));
    },
    stop() {
      isStopped = true;
      for (const stop of stops) stop();
    },
  };
}
