import { create } from 'zustand';

/** The group that the user is saving as a toolbox. */
export const toolboxModalStore = create<{ groupId: string | null }>(() => ({ groupId: null }));

export const requestSave = (groupId: string) => toolboxModalStore.setState({ groupId });
export const closeSave = () => toolboxModalStore.setState({ groupId: null });
