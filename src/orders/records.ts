import type { PaidOrder } from '@/models/transport/paidOrder';

/** For what something is ordered: a node, or a record that belongs to no project, as a song. */
export interface OrderPlace {
  /** Copies of a project have the same node ids. */
  projectId?: string;
  id: string;
  /** The part of the node, where several things are made at once: a stage, a page, a slot. */
  part?: string;
}

/**
 * How far an order has come. "noted": nothing has left yet. "sent": it may be charged, and nobody knows whether it was
 * taken. "accepted": the upstream has named its task. "made": there is an answer, whose media may lie elsewhere.
 * "fetched": all of it is on this device. "delivered": its place has it.
 */
export type OrderState = 'noted' | 'sent' | 'accepted' | 'made' | 'fetched' | 'delivered';

export interface OrderRecord {
  id: string;
  /** The name of its kind. */
  kind: string;
  place: OrderPlace;
  /** What is wanted. The same wish for the same place is the same order. */
  wish: string;
  /** Who pays; nothing when it is paid with a key of the user's own. */
  accountId?: string;
  state: OrderState;
  task?: unknown;
  made?: unknown;
  product?: unknown;
  /** The product lies on this device, and no link in it expires. */
  isKept?: boolean;
  /** The place shows the result by a link: only the file is still to come. */
  isShown?: boolean;
  notedAt: number;
  changedAt: number;
  /** The runs that were given it, and haven't ended well: it is used up with the last of them. */
  runs?: string[];
}

/** A run that goes on ordering after a crash: because it stands here, and not because a document says so. */
export interface RunRecord {
  id: string;
  place: OrderPlace;
  accountId?: string;
  startedAt: number;
}

/** With what the maker's gateway is asked. */
export interface GatewayAccess {
  apiKey: string;
  apiEndpoint: string;
  /** The same address as its task routes take it. */
  baseUrl: string;
}

/** With what an order is sent: the key of the account that pays, and the proof that it is noted. */
export interface OrderPayment<Task = string> extends GatewayAccess {
  /** Who pays; nobody where a key of the user's own does. */
  accountId?: string;
  order: PaidOrder;
  /** How the upstream can be asked for it. Answers when a crash can't lose that any more. */
  accepted(task: Task): Promise<void>;
}

/** How what was ordered is asked for and brought home. Plain data everywhere: it is stored between the steps. */
export interface OrderKind<Task, Made, Product = Made> {
  /** Stored with every order, so it never changes. */
  name: string;
  /**
   * Waits for an accepted task. It fails with a `TaskFailedError` only on the upstream's own word; after any
   * other failure it is asked again, now or later. `expired` is what it has answered before, when the links
   * in that are dead. Absent where the upstream answers with the result itself, or where what is known of it
   * is a link to that.
   */
  collect?(task: Task, access: GatewayAccess, expired?: Made): Promise<Made>;
  /** Turns links into files. It is tried until it succeeds. Absent where there is nothing to fetch. */
  keep?(made: Made, place: OrderPlace, task?: unknown): Promise<Product>;
  /** `keep` adds to what belongs to an account: it waits until the one that has paid is logged in. */
  isForAccount?: boolean;
  /** For how long what was made can be used, where the upstream forgets it. */
  lastsMs?: number;
  /** A place holds one of this kind: an order that nobody has answered is asked about also when another wish follows it. */
  isOnePerPlace?: boolean;
}

// biome-ignore lint/suspicious/noExplicitAny: what a kind stores is known to that kind alone
export type AnyKind = OrderKind<any, any, any>;

/**
 * What an order waits for that is no fault of its own: the account that pays, an answer of the upstream, or room and a
 * network for what was made.
 */
export type OrderNote = 'account' | 'answer' | 'file';
