import type { toast } from '@/kit/dialogs/toast';
import type { ProjectCut, ProjectListEntry } from '@/storage/projects/records';
import type { ProjectSyncMarks } from '@/storage/projects/syncMarks';
import type { ProjectContent, StudioProject } from '../records';
import type { ConflictChoice } from '../saving/conflictChoice';
import type { CloudEncoder } from './body/encode';
import type { ProjectCloudLinks } from './links';
import { createCloudIndex } from './push/cloudIndex';
import type { ProjectCloudLink, ProjectSyncStatus } from './records';
import type { ProjectStorageClient } from './storageClient';

/** The projects on this device. */
export interface LocalProjects {
  list(): ProjectListEntry[];
  /** Answers nothing for a project in the recycle bin. */
  entry(id: string): ProjectListEntry | undefined;
  isTrashed(id: string): boolean;
  load(id: string): Promise<StudioProject | null>;
  /** A canvas that shows the project as it was before is not saved any more. */
  write(id: string, content: ProjectContent): Promise<void>;
  /** Lists the project, or changes its entry. */
  upsert(fields: Pick<ProjectListEntry, 'id'> & Partial<ProjectListEntry>): ProjectListEntry;
  /** Runs the work while no other window can write the project. Nothing when one has it open. */
  withLock<Result>(id: string, work: () => Promise<Result>): Promise<Result | undefined>;
  /** Runs the work when no window is pushing the project. */
  inTurn<Result>(id: string, work: () => Promise<Result>): Promise<Result>;
}

export interface EditorHooks {
  /** The project's canvas, unsaved changes included, while this window has it open for writing. */
  canvasOf(id: string): Omit<ProjectContent, 'projectName'> | undefined;
  /** As `canvasOf`, also when a newer version has been stored and is about to take its place. */
  shownCanvasOf(id: string): Omit<ProjectContent, 'projectName'> | undefined;
  /** The project's cut with its last edits. `onCopied` lets it give way to the cloud's. */
  takeCutForCopy(id: string): Promise<{ cut?: ProjectCut; onCopied(): void }>;
  openProject(id: string): Promise<boolean>;
  /** Keeps the user's hands and all results off the canvas meanwhile: they would be in no version of it. */
  covered<Result>(work: () => Promise<Result>): Promise<Result>;
}

export interface SyncMedia {
  locate(hash: string): Promise<string | null>;
  download(hash: string): Promise<unknown>;
  /** Has it downloaded some time. */
  background(hash: string): void;
  requeue(items: { hash: string; path?: string }[]): Promise<unknown>;
  pendingUploads(): Promise<number>;
  inCloud(hashes: string[]): Promise<Set<string>>;
  uploadFailed(hash: string): Promise<string | null>;
}

export interface SyncCollaborators {
  owner: string;
  links: ProjectCloudLinks;
  transport: ProjectStorageClient;
  encoder: CloudEncoder;
  local: LocalProjects;
  editor: EditorHooks;
  media: SyncMedia;
  marks: ProjectSyncMarks;
  toast: typeof toast;
  choose(): Promise<ConflictChoice>;
  /** True when a request that was refused at that time may be repeated. */
  recoverIdentity(requestedAt: number): Promise<boolean>;
  onStatuses(statuses: ReadonlyMap<string, ProjectSyncStatus>): void;
}

export type SyncSession = ReturnType<typeof createSyncSession>;

/** Projects that are left alone as long as some work on them goes on. */
function createHolds() {
  const holds = new Map<string, number>();
  return {
    has: (id: string) => holds.has(id),
    async during<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
      holds.set(id, (holds.get(id) ?? 0) + 1);
      try {
        return await work();
      } finally {
        const left = (holds.get(id) ?? 1) - 1;
        if (left > 0) holds.set(id, left);
        else holds.delete(id);
      }
    },
  };
}

/** The state that the pieces of one account's sync share, from its start to its stop. */
export function createSyncSession(collaborators: SyncCollaborators) {
  const { owner, links, onStatuses } = collaborators;
  const writes = createHolds();
  const questions = createHolds();
  let statuses: ReadonlyMap<string, ProjectSyncStatus> = new Map();
  let isRunning = true;

  const ownLinks = async () => Object.entries(await links.all()).filter(([, link]) => link.owner === owner);
  const isUploading = (id: string) => statuses.get(id)?.status === 'uploading';

  /** Shows new statuses. An uploading project becomes a synced one only at the end of its uploads, by `isFinal`. */
  function setStatuses(
    news: Iterable<readonly [id: string, status: ProjectSyncStatus | undefined]>,
    { isFinal = false } = {},
  ) {
    if (!isRunning) return;
    const changes = [...news].filter(
      ([id, status]) =>
        !(status?.status === 'synced' && isUploading(id) && !isFinal) &&
        JSON.stringify(status) !== JSON.stringify(statuses.get(id)),
    );
    // The home draws itself anew with each announcement.
    if (changes.length === 0) return;
    const next = new Map(statuses);
    for (const [id, status] of changes) {
      if (status) next.set(id, status);
      else next.delete(id);
    }
    statuses = next;
    onStatuses(statuses);
  }
  const setStatus = (id: string, status: ProjectSyncStatus | undefined, options?: { isFinal?: boolean }) =>
    setStatuses([[id, status]], options);

  return {
    ...collaborators,
    index: createCloudIndex({ ...collaborators, ownLinks }),
    isRunning: () => isRunning,
    end() {
      isRunning = false;
    },

    statuses: () => statuses,
    isUploading,
    setStatus,
    setStatuses,
    setStatusUnlessUploading(id: string, status: ProjectSyncStatus) {
      if (!isUploading(id)) setStatus(id, status);
    },

    /** Pushes, pulls and checks leave the project alone. */
    isBusy: (id: string) => writes.has(id) || questions.has(id),
    holdsSaves: writes.has,
    /** Saves and pushes of the project wait meanwhile. */
    hold: writes.during,
    /** Holds pushes alone: nobody knows when a question is answered, and results that were paid for come meanwhile. */
    holdPushes: questions.during,

    async ownLink(id: string): Promise<ProjectCloudLink | undefined> {
      const link = await links.get(id);
      return isRunning && link?.owner === owner ? link : undefined;
    },
    ownLinks,

    async unlink(id: string, { isCloudDeleted = false } = {}) {
      await links.remove(id);
      setStatus(id, undefined);
      collaborators.marks.clearProjectSyncDeferred(id);
      collaborators.marks.clearProjectRemoteNewer(id);
      if (isCloudDeleted) collaborators.toast.warning('云端已删除，已转为本地项目');
    },
  };
}
