/** The named fields of a request. A provider gets what its route names, and nothing that it might misread. */
export function pick<Fields, Name extends keyof Fields>(
  fields: Fields,
  ...names: Name[]
): Pick<Fields, Name> {
  return Object.fromEntries(names.map(name => [name, fields[name]])) as Pick<Fields, Name>;
}
