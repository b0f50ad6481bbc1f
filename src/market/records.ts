/** What the marketplace answers. All amounts are whole fen, all times ISO texts. */

export type WorkMode = 'image' | 'video' | 'audio' | 'prompt';
export type ListingKind = 'free' | 'fixed' | 'auction';

export interface Page<Item> {
  items: Item[];
  total: number;
}

export interface MktTopic {
  id: number;
  name: string;
  /** "preset" topics filter the lists. */
  status?: string;
  is_active?: boolean;
}

export interface MktCategory {
  id: number;
  name: string;
  parent_id: number | null;
}

export interface MktPromptType {
  id: number;
  slug: string;
  name: string;
  sort: number;
}

interface CoverFields {
  cover_url?: string | null;
  poster_url?: string | null;
  cover_w?: number;
  cover_h?: number;
}

export interface PlazaTemplateItem extends CoverFields {
  id: string;
  mode: WorkMode;
  /** What a prompt's cover is. */
  cover_mode?: 'image' | 'video' | 'audio';
  listing_kind: ListingKind;
  title: string;
  prompt_excerpt?: string;
  type_slug?: string;
  author_display_name?: string;
  /** The present seller of a work that was resold. */
  seller_display_name?: string;
  model_group_name?: string;
  price?: number;
  is_favorited?: boolean;
  outcome_counts?: { image?: number; video?: number; audio?: number };
  rank_metric?: { rank: string; value: number };
  tags?: MktTopic[];
  stats?: { use_count: number; fav_count: number; view_count: number };
}

export interface PlazaAuctionItem extends CoverFields {
  id: string;
  template_id: string;
  mode: WorkMode;
  ends_at: string;
  highest_price: number | null;
  bid_count: number;
  author_display_name?: string;
  tags?: MktTopic[];
}

export interface MktAuction {
  id: string;
  template_id?: string;
  status: 'open' | 'deciding' | 'awarded' | 'passed' | 'cancelled';
  ends_at: string;
  /** How long the seller may choose a bid. */
  decides_until?: string | null;
  pass_reason?: 'no_bid' | 'decision_timeout' | 'admin_takedown';
  highest_price: number | null;
  bid_count: number;
  viewer_is_seller?: boolean;
}

/** A work made with another one. */
export interface MktOutcome {
  id: string;
  mode: WorkMode;
  preview_url?: string | null;
  poster_url?: string | null;
  author_display_name?: string;
}

export interface MktWorkDetail extends PlazaTemplateItem {
  /** The viewer may have the content that is paid for. */
  can_access_full: boolean;
  preview_url?: string | null;
  intro?: string;
  author_note?: string;
  /** Given for free works only. */
  prompt_text?: string;
  params_summary?: string | null;
  category_id?: number | null;
  type_id?: number | null;
  created_at?: string;
  published_at?: string | null;
  viewer_is_author?: boolean;
  review_status?: 'pending' | 'rejected' | 'approved';
  reject_reason?: string | null;
  auction?: MktAuction | null;
  outcomes?: Page<MktOutcome>;
}

/** A work as its author's own list shows it. */
export interface MktWork {
  id: string;
  title: string;
  mode: WorkMode;
  cover_url?: string | null;
  review_status: 'pending' | 'rejected' | 'approved';
  reject_reason?: string | null;
  reviewed_at?: string;
  listing_kind: ListingKind;
  listing_status?: 'listed' | 'unlisted';
  published_at: string | null;
  taken_down_at?: string | null;
  created_at: string;
  model_group_name?: string;
  /** Somebody has bought it out: it is no longer the author's to sell. */
  ownership_transferred?: boolean;
  auction: MktAuction | null;
}

export type MktBidStatus = 'pending' | 'expired' | 'escrowed' | 'won' | 'awarded' | 'withdrawn' | 'refunded';

export interface MktBid {
  id: string;
  auction_id: string;
  amount: number;
  status: MktBidStatus;
  created_at: string;
  /** Told to the seller only. */
  bidder_display_name?: string;
}

/** How a payment or an order stands. An order that was never placed reads "failed". */
export type PaymentState = 'paid' | 'pending' | 'failed';

/** A code to pay by phone. */
export interface MktPaymentRequest {
  qr_code: string;
  /** Seconds for which the code can be paid. */
  pay_valid_time: number;
  [field: string]: unknown;
}

/** The viewer's own bid. */
export interface MktOwnBid extends MktBid {
  template_id: string;
  title: string;
  mode: WorkMode;
  cover_url?: string | null;
  highest_amount: number | null;
  ends_at: string;
  auction_status: MktAuction['status'];
  /** How its latest payment stands. */
  payment_status: PaymentState;
  /** The code that is still to be paid, with what it costs. */
  payment: (MktPaymentRequest & { amount: number }) | null;
}

export interface MktAuctionDetail extends MktAuction {
  template_id: string;
  title: string;
  mode: WorkMode;
  cover_url?: string | null;
  my_bid: MktOwnBid | null;
}

/** How the lists of a user's own things name a work. */
export interface WorkFields {
  template_id: string;
  /** Missing when the work is gone. */
  title?: string;
  mode?: WorkMode;
  cover_url?: string | null;
}

/** An auction that the viewer holds or has held. */
export interface MktSoldAuction extends MktAuction, WorkFields {
  template_id: string;
  /** After a sale. */
  settled?: { amount: number; seller_net: number; buyer_display_name?: string };
}

/** A work that the viewer has bought out in an auction. */
export interface MktHolding extends WorkFields {
  author_display_name?: string;
  acquired_price: number;
  current_price: number | null;
  resale_status: 'none' | 'reviewing' | 'listed' | 'rejected' | 'taken_down';
  sold_count?: number;
  seller_net_total?: number;
  reject_reason?: string;
  /** How many times its price a work may be resold for. */
  cap_ratio?: number;
}

export interface MktOrder extends WorkFields {
  id: string;
  created_at: string;
  amount: number;
  order_type: 'auction' | 'fixed';
  status: string;
}

export interface MktEarnings extends Page<MktEarning> {
  summary: { sale_total: number; royalty_total: number; accrued_total: number };
}

export interface MktEarning {
  id: string;
  template_id: string;
  title?: string;
  buyer_display_name?: string;
  amount: number;
  created_at: string;
  entry_kind: string;
  /** The buyer got their money back. */
  is_reversed?: boolean;
}
