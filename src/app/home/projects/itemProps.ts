import type { ProjectCardView } from '../listing';

/** What the home does for its cards and rows. */
export interface ProjectHandlers {
  onOpen(id: string): void;
  onPickCover(id: string): void;
  onRequestRename(id: string): void;
  onCommitRename(id: string, name: string): void;
  onCancelRename(): void;
  onRequestDelete(id: string): void;
  /** Given while projects can be synced. */
  onOpenCloudMenu?(id: string, anchor: Element): void;
}

/** A project as a card or as a row. */
export interface ProjectItemProps {
  project: ProjectCardView;
  isEditing: boolean;
  isLeaving: boolean;
  isCloudMenuOpen: boolean;
  /** How long it waits before it enters, in ms; it stands there at once without. */
  enterAfter?: number;
  handlers: ProjectHandlers;
}
