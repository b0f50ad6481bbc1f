/*
 * Fills the general library pane with recipes and adds what is particular to them: cards, search
 * text, deletion, renaming and the details dialog. The list comes from the owner and is not copied
 * into state; changes go to the recipe store and the folder store. Local state holds just which
 * recipe is open and which is being renamed. A card's action and the details dialog share the same
 * `apply` and `askAndRemove`.
 */
import { Pencil, Play, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useAssetSearch } from '@/storage/library/assetSearch';
import { recipeFolderStore } from '@/storage/library/folders/folderRegistry';
import { assetPinyinPrefix } from '@/storage/library/pinyinInitials';
import { NameDialog } from '../folders/NameDialog';
import { CardBadge, ItemCard } from '../pane/Card';
import { askToDelete } from '../pane/folderActions';
import { LibraryPane } from '../pane/LibraryPane';
import type { CardContext, Cover } from '../pane/records';
import { applyRecipe } from './applyRecipe';
import { RecipeCover } from './RecipeCover';
import { RecipeDetailDialog } from './RecipeDetailDialog';
import {
  isLocalRecipe,
  RECIPE_CATEGORIES,
  type Recipe,
  type RecipeServices,
  recipeModeLabels,
} from './records';

/**
 * The keys are the recipe modes, the same values that `typeOf` gives the pane for each recipe.
 */
const typeOptions = Object.entries(recipeModeLabels).map(([key, label]) => ({ key, label }));

const texts = {
  noun: '配方',
  shortNoun: '配方',
  emptyHint: '在画布节点右键「保存到资产库」选「资产配方」，或在创作广场作品详情点「加入资产库」',
  categoryEmptyHint: '可用批量「移动分类」把配方归入该分类，或点「新建」在此分类下建文件夹',
  searchPlaceholder: '搜索配方：名称 / 拼音 / 参数',
};

/**
 * Without a URL there is no cover. A prompt recipe that has one is passed on as `text`, since
 * `prompt` is a recipe mode and no kind of cover here.
 */
const coverOf = ({ mode, coverUrl }: Recipe): Cover | undefined =>
  coverUrl ? { type: mode === 'prompt' ? 'text' : mode, url: coverUrl } : undefined;

interface RecipesPaneProps {
  recipes: readonly Recipe[];
  services: RecipeServices;
  emptyActions: ReactNode;
  onClose(): void;
}

/** The saved chains of nodes. */
export function RecipesPane({ recipes, services, emptyActions, onClose }: RecipesPaneProps) {
  const { recipeStore } = services;
  // An id and not the recipe, so that the lookup below finds the current record at each render.
  // Once a recipe is removed from the list, its dialog goes too.
  const [openId, setOpenId] = useState<string>();
  const [renamed, setRenamed] = useState<Recipe>();
  const matches = useAssetSearch();
  const opened = recipes.find(({ id }) => id === openId);
  const closeDetails = () => setOpenId(undefined);

  const apply = (recipe: Recipe) =>
    applyRecipe(recipe, services, () => {
      // Runs inside `applyRecipe` before the chain is loaded, so the details and the library are
      // already closed when a load failure is reported by a toast. If the canvas cannot take a
      // template, neither is closed.
      closeDetails();
      onClose();
    });

  // Folders keep their own record of what they hold, so both stores are told; otherwise a folder
  // would go on listing a removed id. The pane's deletion of several items comes straight here,
  // without the question that `askAndRemove` puts.
  function remove(ids: readonly string[]) {
    recipeStore.remove(ids);
    recipeFolderStore.removeAssetsFromFolders(ids);
  }

  async function askAndRemove(recipe: Recipe) {
    // Only a recipe from the plaza gets the second sentence, because deleting it removes a
    // bookmark and leaves the work itself alone.
    const message = `确定删除配方 "${recipe.name || '未命名'}"？${isLocalRecipe(recipe) ? '' : '广场上的原作品不受影响。'}`;
    if (await askToDelete('删除配方', message)) remove([recipe.id]);
  }

  const renderCard = (recipe: Recipe, context: CardContext) => (
    <ItemCard
      item={recipe}
      context={context}
      face={<RecipeCover recipe={recipe} />}
      badges={
        <>
          {context.layout === 'grid' && <CardBadge>配方</CardBadge>}
          {!isLocalRecipe(recipe) && recipe.invalid && <CardBadge isAlarm>已失效</CardBadge>}
        </>
      }
      actions={[
        { label: '使用该配方', Icon: Play, run: () => apply(recipe) },
        { label: '重命名', Icon: Pencil, run: () => setRenamed(recipe) },
        { label: '删除', Icon: Trash2, run: () => askAndRemove(recipe) },
      ]}
      onOpen={() => setOpenId(recipe.id)}
    />
  );

  return (
    <>
      <LibraryPane
        items={recipes}
        folderStore={recipeFolderStore}
        builtinCategories={RECIPE_CATEGORIES}
        typeOptions={typeOptions}
        texts={texts}
        typeOf={({ mode }) => mode}
        matchesSearch={(recipe, query) => matches({ ...recipe, prompt: recipe.paramsSummary ?? '' }, query)}
        coverOf={coverOf}
        renderCard={renderCard}
        onMoveToBuiltinCategory={(ids, category) => recipeStore.setCategory(ids, category)}
        onDeleteItems={remove}
        emptyActions={emptyActions}
      />
      {opened && (
        <RecipeDetailDialog
          key={opened.id}
          recipe={opened}
          services={services}
          onUse={() => apply(opened)}
          onDelete={() => askAndRemove(opened)}
          onClose={closeDetails}
        />
      )}
      {renamed && (
        <NameDialog
          title="重命名配方"
          label="配方名称"
          placeholder="请输入配方名称"
          maxLength={30}
          initialValue={renamed.name}
          onClose={() => setRenamed(undefined)}
          onConfirm={name => {
            // The prefix is derived from the name, so both are written in one call and cannot
            // drift apart.
            recipeStore.rename(renamed.id, name, assetPinyinPrefix(name));
            setRenamed(undefined);
          }}
        />
      )}
    </>
  );
}
