import type { HostApi, HostMember } from '@/common/bridge/api';
import { channelOf } from '@/common/bridge/members';
import { type Caller, type ChannelRegistry, createChannels } from '@/host/channels';

const nobody: Caller = { id: 'test', push: () => {}, onGone: () => () => {} };

/** A page that asks the host, and may go. */
export function openCaller(push: Caller['push'] = () => {}) {
  const gone = new Set<() => void>();
  const caller: Caller = {
    id: 'page',
    push,
    onGone(listener) {
      gone.add(listener);
      return () => gone.delete(listener);
    },
  };
  return { caller, closePage: () => [...gone].forEach(listener => void listener()) };
}

/** Calls the host's members as a page does, over the handlers that `register` brings. */
export function callHost(register: (channels: ChannelRegistry) => void, caller = nobody) {
  const channels = createChannels();
  register(channels);
  return <Member extends HostMember>(
    member: Member,
    ...args: HostApi[Member] extends (...args: infer Args) => unknown ? Args : never
  ) =>
    channels.call(caller, channelOf(member), args) as HostApi[Member] extends (...args: never) => infer Answer
      ? Answer
      : never;
}
