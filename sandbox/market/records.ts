import type { Journal } from '../journal';

/** All amounts are whole fen, all times epoch milliseconds, all users ids of the account site. */

export type WorkMode = 'image' | 'video' | 'audio' | 'prompt';

export interface ChainNode {
  id: string;
  data: {
    prompt?: string;
    originalPrompt?: string;
    output?: { image?: string; images?: string[]; video?: string; audio?: string; thumbnail?: string };
  };
}

/** A work's recipe, as its author's studio sent it. */
export interface Chain {
  rootNodeId: string;
  nodes: ChainNode[];
}

/** A picture in the lists: small, and of known size. */
export interface Cover {
  url?: string;
  poster?: string;
  width?: number;
  height?: number;
}

export interface Work {
  id: string;
  author: number;
  /** The author's name, for works that no account of this site has made. */
  authorName?: string;
  /** The author's offer. The holding tells how a buyer offers the work again. */
  kind: 'free' | 'auction';
  mode: WorkMode;
  type_id: number | null;
  category_id: number | null;
  title: string;
  author_note: string;
  intro: string;
  content_hash: string;
  chain: Chain;
  /** The works that it was made with. */
  madeWith: string[];
  cover: Cover;
  model_group_name: string;
  params_summary: string | null;
  topics: string[];
  review: 'pending' | 'approved' | 'rejected';
  rejectReason?: string;
  reviewedAt?: number;
  createdAt: number;
  publishedAt?: number;
  takenDownAt?: number;
  isUnlisted?: boolean;
  isDeleted?: boolean;
  /** The work's newest auction. */
  auction?: string;
  stats: { use_count: number; fav_count: number; view_count: number };
}

export interface Auction {
  id: string;
  work: string;
  seller: number;
  status: 'open' | 'deciding' | 'awarded' | 'passed' | 'cancelled';
  passReason?: 'no_bid' | 'decision_timeout' | 'admin_takedown';
  endsAt: number;
  /** The time until which the seller may choose a bid. */
  decidesUntil?: number;
  awardedBid?: string;
}

/** A user's one bid in an auction. */
export interface Bid {
  id: string;
  auction: string;
  user: number;
  /** The amount in escrow, counted as if an awaited payment had come. */
  amount: number;
  status: 'pending' | 'escrowed' | 'won' | 'withdrawn' | 'refunded';
  createdAt: number;
}

export type Place = 'escrow' | 'refunded' | 'sellers' | 'authors' | 'platform';

/** A code that can be paid once. */
export interface Payment {
  id: string;
  user: number;
  amount: number;
  /** The work or the bid that is paid for: one of the two is set. */
  work?: string;
  bid?: string;
  /** The amount to which the payment raises the bid. */
  raisesTo?: number;
  createdAt: number;
  validUntil: number;
  /** "void" when another code has taken its place; "returned" when it was paid too late. */
  status: 'pending' | 'void' | 'paid' | 'returned';
  /** The parts of the paid amount, by the places where they are now. */
  places: Partial<Record<Place, number>>;
}

/** A work that somebody has bought out in an auction, under the work's id. */
export interface Holding {
  id: string;
  owner: number;
  acquiredPrice: number;
  acquiredAt: number;
  resale: 'none' | 'reviewing' | 'listed' | 'rejected' | 'taken_down';
  price?: number;
  rejectReason?: string;
  soldCount: number;
  sellerNet: number;
}

/** The money that a sale has brought to one user. */
export interface Earning {
  id: string;
  user: number;
  work: string;
  payment: string;
  buyer: number;
  kind: 'sale' | 'royalty';
  amount: number;
  createdAt: number;
  /** The time until which the money can't be withdrawn. */
  frozenUntil: number;
  withdrawal?: string;
}

export interface Withdrawal {
  id: string;
  user: number;
  amount: number;
  earnings: string[];
  status: 'done' | 'failed';
  createdAt: number;
}

/** A user's favourite work. Its id consists of both their ids. */
export interface Favorite {
  id: string;
  user: number;
  work: string;
}

interface Tables {
  works: Work;
  auctions: Auction;
  bids: Bid;
  payments: Payment;
  holdings: Holding;
  earnings: Earning;
  withdrawals: Withdrawal;
  favorites: Favorite;
  /** Generations whose authors were credited. */
  attributions: { id: string };
}

type TableName = keyof Tables;
type Change = [table: TableName, id: string, row: unknown];

const newTables = () => ({
  works: new Map<string, Work>(),
  auctions: new Map<string, Auction>(),
  bids: new Map<string, Bid>(),
  payments: new Map<string, Payment>(),
  holdings: new Map<string, Holding>(),
  earnings: new Map<string, Earning>(),
  withdrawals: new Map<string, Withdrawal>(),
  favorites: new Map<string, Favorite>(),
  attributions: new Map<string, { id: string }>(),
});

/**
 * Everything that the marketplace remembers. A request's changes reach the disk as one line, so that no kill leaves half
 * of a payment.
 */
export function openMarket(journal: Journal<Change[]>) {
  const tables = newTables();
  const tableOf = (name: TableName) => tables[name] as Map<string, unknown>;
  let changed = new Map<string, [TableName, string]>();

  for (const [name, id, row] of journal.earlier.flat()) {
    if (row) tableOf(name).set(id, row);
    else tableOf(name).delete(id);
  }
  const note = (name: TableName, id: string) => changed.set(`${name} ${id}`, [name, id]);

  return {
    ...tables,
    newId: (name: TableName) => `${name[0]}${tables[name].size + 1}`,
    /** Adds a row, or says that it has changed. */
    put<Name extends TableName>(name: Name, row: Tables[Name]): Tables[Name] {
      tableOf(name).set(row.id, row);
      note(name, row.id);
      return row;
    },
    remove(name: 'favorites', id: string) {
      tableOf(name).delete(id);
      note(name, id);
    },
    /** Called after each request. */
    save() {
      if (changed.size === 0) return;
      journal.add([...changed.values()].map(([name, id]) => [name, id, tableOf(name).get(id) ?? null]));
      changed = new Map();
    },
    clear() {
      for (const table of Object.values(tables)) table.clear();
      changed.clear();
      journal.clear();
    },
  };
}

export type Market = ReturnType<typeof openMarket>;
