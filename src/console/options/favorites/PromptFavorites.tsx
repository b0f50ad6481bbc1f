/*
 * Shows one module's favourites from a ready-made view and hands presses on an item back through
 * the callbacks in its props. A failure, a loading note, an empty state and the items exclude each
 * other, and are tested in that order. The items are drawn as cards or as rows, one form for the
 * whole list. A favourite without a usable prompt stays visible but can't be chosen. No state is
 * kept here: a retry reloads the shared favourites.
 */
import { Pencil } from 'lucide-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import dock from '../dock/dock.module.css';
import { moduleLabels } from '../dock/modules';
import { PresetCard } from '../dock/PresetCard';
import { CornerActions } from '../panels/CornerActions';
import type { PlazaFavorite } from '../plaza';
import styles from './favorites.module.css';
import { reloadPlazaFavorites } from './plazaFavorites';
import { type DockFavoritesView, favoriteCoverImage, isUsableFavorite } from './rules';

/**
 * Passed unchanged from the panel down to each item. Without `onEditImport`, neither cards nor
 * rows have an edit button.
 */
interface FavoriteActions {
  onSelect(favorite: PlazaFavorite): void;
  isActive(favorite: PlazaFavorite): boolean;
  /** Opens the editor that makes a custom preset of it. */
  onEditImport?(favorite: PlazaFavorite): void;
}

type ListProps = FavoriteActions & { view: DockFavoritesView };
type ItemProps = FavoriteActions & { favorite: PlazaFavorite };

const missingBody = '该收藏正文缺失，暂不可用';
const editHint = '编辑（导入为自定义）';

/** The favourites of one module. */
export function PromptFavorites(props: ListProps) {
  // Counted over the whole account, not for this module, so the same note stands under each
  // module's list.
  const { unknownCount } = props.view;
  return (
    <>
      <h4 className={styles.heading}>我的提示词</h4>
      <FavoriteList {...props} />
      {unknownCount > 0 && (
        <p className="cx-note">另有 {unknownCount} 条收藏因子类暂不支持未显示，更新版本后可见</p>
      )}
    </>
  );
}

function FavoriteList({ view: { module, items, error }, ...actions }: ListProps) {
  // Has to come before the test of `items`: a failed load leaves them null too, and the panel
  // would say "loading" for good. A reload clears the error first, so a retry after a failure
  // shows the loading note.
  if (error)
    return (
      <Banner variant="err" onRetry={reloadPlazaFavorites}>
        收藏列表没能取到：{error}
      </Banner>
    );
  if (!items) return <p className="cx-note">加载中…</p>;
  if (items.length === 0) {
    return (
      <EmptyState
        size="sm"
        title={`暂无${moduleLabels[module]}类收藏`}
        hint={`可在创作广场「提示词」分类中收藏「${moduleLabels[module]}」类模板`}
        actions={
          <Button size="sm" onClick={() => sendWindowEvent('orvex_open_prompt_plaza')}>
            前往创作广场
          </Button>
        }
      />
    );
  }
  // One cover is enough: of three favourites with one image among them, all three become cards.
  // Video and audio covers don't count, nor does the cover of an unusable favourite.
  const hasCovers = items.some(favoriteCoverImage);
  const Item = hasCovers ? FavoriteCard : FavoriteRow;
  return (
    <div className={hasCovers ? dock.cards : undefined}>
      {items.map(favorite => (
        <Item key={favorite.id} favorite={favorite} {...actions} />
      ))}
    </div>
  );
}

function FavoriteCard({ favorite, onSelect, isActive, onEditImport }: ItemProps) {
  const isUsable = isUsableFavorite(favorite);
  // Undefined without a handler. `CornerActions` drops false and undefined entries, so an unusable
  // card has no edit button at all, while a row keeps its button and disables it.
  const edit = onEditImport && {
    label: '编辑',
    title: editHint,
    icon: Pencil,
    onClick: () => onEditImport(favorite),
  };
  return (
    <CornerActions actions={[isUsable && edit]}>
      <PresetCard
        name={favorite.title}
        description={isUsable ? (favorite.model_group_name ?? '') : missingBody}
        prompt={favorite.prompt?.trim()}
        imageUrl={favoriteCoverImage(favorite)}
        active={isUsable && isActive(favorite)}
        disabled={!isUsable}
        onClick={() => onSelect(favorite)}
      />
    </CornerActions>
  );
}

function FavoriteRow({ favorite, onSelect, isActive, onEditImport }: ItemProps) {
  // Also keeps the row from looking pressed when its id is still the chosen one but its prompt is
  // missing.
  const isUsable = isUsableFavorite(favorite);
  return (
    <div className="cx-row cx-near">
      <button
        type="button"
        className={styles.choose}
        title={isUsable ? favorite.title : missingBody}
        aria-pressed={isUsable && isActive(favorite)}
        disabled={!isUsable}
        onClick={() => onSelect(favorite)}
      >
        <span>{favorite.title}</span>
        {favorite.model_group_name && <code>{favorite.model_group_name}</code>}
        {!isUsable && <small>{missingBody}</small>}
      </button>
      {onEditImport && (
        <IconButton
          size="sm"
          label="编辑"
          title={editHint}
          disabled={!isUsable}
          onClick={() => onEditImport(favorite)}
        >
          <Pencil size={13} />
        </IconButton>
      )}
    </div>
  );
}
