import { create } from 'zustand';

export const usePromptPanel = create(() => ({ isOpen: false }));
