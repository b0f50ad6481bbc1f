import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';

export interface RailPanelProps {
  /** Opened by a click or a key, not by the pointer passing: it may take the focus. */
  pinned: boolean;
  onRequestClose(): void;
}

/** One entry of a rail. */
export interface RailItem {
  id: string;
  label: string;
  /** An icon, or any small component that shows a state. */
  icon: LucideIcon | ComponentType;
  /** "bottom" stands at the rail's foot, and its popover opens upwards. */
  anchor?: 'top' | 'bottom';
  /** A line stands before it. */
  startsSection?: boolean;
  /** Left out, it always shows. */
  isAvailable?(): boolean;
  /** The entry's popover; mounted only while that is open. */
  Panel?: ComponentType<RailPanelProps>;
  onClick?(): void;
  onDropFile?(file: File): void;
}
