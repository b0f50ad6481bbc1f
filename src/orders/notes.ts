/*
 * Keeps the current waiting text of each place in a small store. `noteOrder` turns a note into its
 * text and files it under `placeId`; `useOrderNote` reads the same key, so a component follows its
 * own place.
 */
import { create } from 'zustand';
import { placeId } from './places';
import type { OrderNote, OrderPlace } from './records';

const texts: Record<OrderNote, (accountId?: string) => string> = {
  account: accountId =>
    accountId ? `由账号 ${accountId} 提交，登录该账号后继续` : '由另一个账号提交，登录那个账号后继续',
  answer: () => '已提交，暂时无法连接服务，恢复后自动继续，不会重复扣费',
  file: () => '已生成，暂时无法取回，恢复后自动取回，不会重复扣费',
};

const useNotes = create<Record<string, string | undefined>>(() => ({}));

export function noteOrder(place: OrderPlace, note: OrderNote | undefined, accountId?: string): void {
  const id = placeId(place);
  const text = note && texts[note](accountId);
  // Without a note the text is undefined, which clears the entry. An unchanged text isn't set
  // again, so a repeated note wakes no subscriber.
  if (useNotes.getState()[id] !== text) useNotes.setState({ [id]: text });
}

/** What the user reads of orders that wait for something: nothing while all goes well. */
export const useOrderNote = (place: OrderPlace): string | undefined =>
  useNotes(notes => notes[placeId(place)]);
