export interface LibraryFolderDef {
  id: string;
  name: string;
  /** A built-in category's name or a custom category's id. Only a root's counts: subfolders follow it. */
  categoryId: string;
  parentId?: string;
  /** The library item that is shown as the folder's cover. */
  coverAssetId?: string;
  createdAt: number;
}

export interface CustomCategory {
  id: string;
  name: string;
  createdAt: number;
}

/** Library item id → the id of its folder or custom category. */
export type Assignment = Readonly<Record<string, string>>;

export interface LibraryFolderRegistryRecord<Def> {
  defs: readonly Def[];
  assignment: Assignment;
}

/** A definition as the record sync carries it. */
export type CloudDef =
  | ({ kind: 'folder'; categoryId?: string } & Omit<LibraryFolderDef, 'id' | 'categoryId'>)
  | ({ kind: 'category' } & Omit<CustomCategory, 'id'>);

export interface CloudDefRecord {
  id: string;
  body: CloudDef;
}

/** Where an item lies, as its own record carries it. */
export interface CloudPlace {
  id: string;
  folderId: string | null;
  categoryId: string | null;
}
