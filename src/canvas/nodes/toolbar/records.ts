import type { LucideIcon } from 'lucide-react';
import type { ToolbarActionHandler } from '../registry/records';

export type ToolbarKind = 'image' | 'video' | 'audio';

/** What only a host with ffmpeg can do. Elsewhere the button stays, and leads to the desktop edition. */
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
  /** Its `Menu` is a panel that a click opens and closes, not the pointer. */
  togglesPanel?: boolean;
  needs?: DesktopFeature;
}
