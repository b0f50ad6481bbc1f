import type { HostApi, HostMember, PushedPayload, PushMember } from '@/common/bridge/api';
import { allMembers, channelOf, memberKind } from '@/common/bridge/members';
import { createListeners } from '@/common/listeners';

/** A page that is or was open. */
export interface Caller {
  readonly id: string;
  /** Reaches the page's subscribers of that member. A push to a page that has gone is dropped. */
  push<Member extends PushMember>(member: Member, ...payload: PushedPayload<Member>): void;
  /** Calls once the page's socket has closed, at once if it has already. Answers how to stop listening. */
  onGone(listener: () => void): () => void;
}

type Method<Member extends HostMember> = HostApi[Member] extends (...args: infer Args) => infer Answer
  ? { args: Args; answer: Awaited<Answer> }
  : never;

type Answer<Value> = Value | Promise<Value>;

/**
 * Where handler families register. A channel has exactly one handler; its answer goes back to the page, and an
 * exception rejects the page's call. Arguments come from outside the process: a handler tests what it relies on.
 */
export interface ChannelRegistry {
  handle<Member extends HostMember>(
    member: Member,
    handler: (...args: Method<Member>['args']) => Answer<Method<Member>['answer']>,
  ): void;
  /** For handlers that open dialogs over the calling window or report progress to it. */
  handleFrom<Member extends HostMember>(
    member: Member,
    handler: (caller: Caller, ...args: Method<Member>['args']) => Answer<Method<Member>['answer']>,
  ): void;
}

export interface Channels extends ChannelRegistry {
  /** Runs the channel's handler; rejects where there is none. */
  call(caller: Caller, channel: string, args: unknown[]): Promise<unknown>;
  /** Hears of every one-way message, before its handler. */
  onMessage(listener: (member: string) => void): void;
}

type Handler = (caller: Caller, args: never) => unknown;

const membersByChannel = new Map(allMembers.map(member => [channelOf(member), member]));

export function createChannels(): Channels {
  const handlers = new Map<string, Handler>();
  const messages = createListeners<[member: string]>();

  function register(member: string, handler: Handler) {
    const channel = channelOf(member);
    if (handlers.has(channel)) throw new Error(`“${channel}” has a handler already`);
    handlers.set(channel, handler);
  }

  return {
    handle: (member, handler) => register(member, (_, args) => handler(...args)),
    handleFrom: (member, handler) => register(member, (caller, args) => handler(caller, ...args)),
    onMessage: messages.add,
    async call(caller, channel, args) {
      const member = membersByChannel.get(channel);
      if (member && memberKind(member) === 'message') messages.call(member);
      const handler = handlers.get(channel);
      if (handler) return handler(caller, args as never);
      throw new Error(
        member ? `this host has no “${channel}” yet (${member})` : `there is no channel “${channel}”`,
      );
    },
  };
}
