/** The regions of flags, with the lower-case words that find each. */
export const REGIONS = [
  { id: 'Western Europe', aliases: ['west europe'] },
  { id: 'Eastern Europe', aliases: ['east europe'] },
  { id: 'Northern Europe', aliases: ['north europe'] },
  { id: 'Southern Europe', aliases: ['south europe'] },
  { id: 'South Asia', aliases: ['southern asia'] },
  { id: 'Southeast Asia', aliases: ['south east asia'] },
  { id: 'East Asia', aliases: ['eastern asia', 'far east'] },
  { id: 'Central Asia', aliases: [] },
  { id: 'Middle East', aliases: ['west asia'] },
  { id: 'North Africa', aliases: ['northern africa'] },
  { id: 'Sub-Saharan Africa', aliases: ['subsaharan africa'] },
  { id: 'North America', aliases: ['northern america'] },
  { id: 'South America', aliases: ['southern america', 'latin america'] },
  { id: 'Central America', aliases: ['central am'] },
  { id: 'Caribbean', aliases: ['caribbean islands'] },
  { id: 'Oceania', aliases: ['pacific', 'pacific islands'] },
  { id: 'Antarctica', aliases: [] },
  { id: 'Atlantic Ocean', aliases: ['atlantic'] },
  { id: 'North Atlantic', aliases: [] },
] as const;

/**
 * A union of the literal ids, thanks to `as const`; a misspelt region elsewhere fails to compile.
 */
export type RegionId = (typeof REGIONS)[number]['id'];

/**
 * Keys are lower case and matched as a whole, as queries are. A group stands for several regions
 * at once, which a single alias can't do.
 */
export const REGION_GROUPS = new Map<string, readonly RegionId[]>([
  ['europe', ['Western Europe', 'Eastern Europe', 'Northern Europe', 'Southern Europe']],
  ['asia', ['South Asia', 'Southeast Asia', 'East Asia', 'Central Asia']],
  ['africa', ['Sub-Saharan Africa', 'North Africa']],
  ['america', ['North America', 'South America', 'Central America', 'Caribbean']],
]);

/**
 * The whole query has to equal an id or alias: 'far east' finds 'East Asia', while 'far' finds
 * nothing.
 */
const findRegion = (query: string) =>
  REGIONS.find(({ id, aliases }) => [id.toLowerCase(), ...aliases].includes(query))?.id;

/** The regions that a trimmed lower-case query names; null when it names none. */
export function resolveRegionQuery(query: string): Set<RegionId> | null {
  const region = findRegion(query);
  // A group goes before a single region: 'africa' gives two regions, 'latin america' only 'South
  // America'. 'atlantic' is an alias of 'Atlantic Ocean' and leaves 'North Atlantic' out.
  const ids = REGION_GROUPS.get(query) ?? (region && [region]);
  return ids ? new Set(ids) : null;
}

/**
 * Expects the same trimmed lower-case form. A group gets capitals ('europe' becomes 'Europe'), an
 * alias becomes its region's id ('far east' becomes 'East Asia'), and other text comes back
 * unchanged.
 */
export function regionQueryLabel(query: string): string {
  return REGION_GROUPS.has(query)
    ? query.replace(/\b\w/g, letter => letter.toUpperCase())
    : (findRegion(query) ?? query);
}
