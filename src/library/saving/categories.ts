import { builtInLibraryCategories } from '@/storage/library/categories';

/** Where media can be saved. */
export const mediaCategories = builtInLibraryCategories.filter(name => name !== '提示词' && name !== 'Agent');

/** Where texts can be saved. */
export const textCategories: readonly string[] = ['提示词', 'Agent', '其他'];
