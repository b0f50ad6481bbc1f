import type { LucideIcon } from 'lucide-react';
import type { ComponentType } from 'react';
import { isHeard, type WindowEventName, type WindowEvents } from '@/common/windowEvents';

export interface RailPanelProps {
  /** Opened by a click or a key, not by the pointer passing: it may take the focus. */
  pinned: boolean;
  onRequestClose(): void;
}

type PlainRequest = {
  [Name in WindowEventName]: undefined extends WindowEvents[Name] ? Name : never;
}[WindowEventName];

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
  /** What a click asks for instead. The entry shows only where somebody answers that. */
  asksFor?: PlainRequest;
  onDropFile?(file: File): void;
}

export const isShown = ({ asksFor, isAvailable = () => !asksFor || isHeard(asksFor) }: RailItem): boolean =>
  isAvailable();
