import type { ComponentType } from 'react';
import type { ListingKind, MktWorkDetail, WorkMode } from '../../records';

/** How a work stands before its viewer: "owned" is a paid one that he may use. */
export type ListingShape = 'free' | 'fixed' | 'auction' | 'owned';

export const listingShapeOf = ({ listing_kind: kind, can_access_full }: MktWorkDetail): ListingShape =>
  kind !== 'free' && can_access_full ? 'owned' : kind;

/** What is known of a work before its content is fetched. */
export interface MktUseSummary {
  title?: string;
  mode?: WorkMode;
  /** The viewer has bought it. */
  owned: boolean;
  listingKind?: ListingKind;
}

export interface MktAddSummary {
  title: string;
  mode: WorkMode;
  coverUrl: string | null;
  paramsSummary: string | null;
  listingKind: ListingKind;
}

export interface TradePanelProps {
  detail: MktWorkDetail;
  /** Reads the work again, and leaves it on the screen meanwhile. */
  refresh(): Promise<void>;
  refreshError: string | null;
}

export interface UseButtonProps {
  templateId: string;
  summary: MktUseSummary;
  /** The words on the button. */
  label: string;
  /** The work is on the canvas: the plaza makes way. */
  onUsed(): void;
}

interface DetailSlots {
  /** Below a work that is sold at a fixed price. */
  BuyPanel?: ComponentType<TradePanelProps>;
  /** Below a work that is up for auction. */
  AuctionPanel?: ComponentType<TradePanelProps>;
  /** The button that puts a work on a canvas, with whatever it has to ask. */
  UseButton?: ComponentType<UseButtonProps>;
  AddToLibraryButton?: ComponentType<{ templateId: string; summary: MktAddSummary }>;
}

/** Parts of a work's detail that the folders beside the plaza bring. A missing one leaves its place empty. */
export const detailSlots: DetailSlots = {};
