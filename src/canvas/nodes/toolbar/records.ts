import type { LucideIcon } from 'lucide-react';
import type { ToolbarActionHandler } from '../registry/records';

export type ToolbarKind = 'image' | 'video' | 'audio';

/** A function that needs a host with ffmpeg. Elsewhere its button stays, and leads to the desktop edition. */
export interface DesktopFeature {
  isPresent(): boolean;
  name: string;
  /** The tooltip where it is absent. */
  tip: string;
}

export interface NodeToolbarAction extends ToolbarActionHandler {
  /** Unique within a kind. The user's layout stores it. */
  id: string;
  label: string;
  icon: LucideIcon;
  /** The accessible name and tooltip; the label when absent. */
  name?: string;
  iconOnly?: boolean;
  defaultHidden?: boolean;
  /** The action's `Menu` is a panel: a click opens and closes it, not the resting pointer. */
  togglesPanel?: boolean;
  needs?: DesktopFeature;
}
