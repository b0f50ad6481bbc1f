import { create } from 'zustand';
import { groupDescendants } from '@/canvas/model/members';
import { openDocument } from '@/canvas/model/openDocument';
import { neighbours } from '@/generation/neighbours';

/** The group that the user is saving as a toolbox. */
export const toolboxModalStore = create<{ groupId: string | null }>(() => ({ groupId: null }));

/** Opens the dialog once the pictures in the group, of which one becomes the cover, are drawn. */
export async function requestSave(groupId: string): Promise<void> {
  const ids = groupDescendants(groupId, openDocument.nodes).map(({ id }) => id);
  if (await neighbours.drawPictures(ids)) toolboxModalStore.setState({ groupId });
}
export const closeSave = () => toolboxModalStore.setState({ groupId: null });
