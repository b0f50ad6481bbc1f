/*
 * Holds whether the node search is open, where code outside React can change it too.
 */
import { create } from 'zustand';

export const useNodeSearch = create(() => ({ isOpen: false }));

export const toggleNodeSearch = () => useNodeSearch.setState(({ isOpen }) => ({ isOpen: !isOpen }));

export const closeNodeSearch = () => useNodeSearch.setState({ isOpen: false });
