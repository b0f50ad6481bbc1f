import { Select } from '@/kit/overlays/Select';
import { FolderTreeLabel, shownFolderTrees } from './FolderTree';
import type { RegistrySnapshot } from './registry';
import { useExpandedFolders } from './useExpandedFolders';

interface FolderSelectProps {
  registry: RegistrySnapshot;
  /** Empty for no folder. */
  value: string;
  onChange(folderId: string): void;
}

export function FolderSelect({ registry, ...select }: FolderSelectProps) {
  const path = registry.pathTo(select.value);
  const expanded = useExpandedFolders(path.slice(0, -1).map(({ id }) => id));
  const shownPath = [
    registry.categoryLabelById(path[0]?.categoryId ?? ''),
    ...path.map(({ name }) => name),
  ].join(' / ');
  const trees = shownFolderTrees(registry, expanded).flatMap(({ categoryId, label, rows }) => [
    { value: `folders-of-${categoryId}`, label, header: true },
    ...rows.map(row => ({
      value: row.folder.id,
      label: <FolderTreeLabel row={row} expanded={expanded} />,
      triggerLabel: shownPath,
    })),
  ]);
  // The placeholder shows while the chosen row is folded away.
  return <Select {...select} placeholder={shownPath} options={[{ value: '', label: '无' }, ...trees]} />;
}
