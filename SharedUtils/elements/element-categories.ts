/**
 * The field types. Every field of a list belongs to one and names it by `id` in its `elementcategory`.
 * All names of entry values come from here: a wrong one does not compile.
 * Data only: what a type does with its values stands elsewhere.
 */

export type ValueKind = 'text' | 'string' | 'float' | 'integer' | 'datetime' | 'boolean' | 'json' | 'array' | 'ltree'

/**
 * One value that a field type keeps per entry. Where `primary` is left out, as for the `endDate`
 * of Date, the value counts as not primary, just as with false.
 */
export interface ValueDefinition {
  /**
   * With 'array', the kind of the members stands in `arrayType`.
   */
  readonly type: ValueKind
  /**
   * Given in the rows exactly where `type` is 'array'. The compiler does not tie the two together,
   * so a new array value needs both written by hand.
   */
  readonly arrayType?: 'integer' | 'uuid' | 'json'
  /** The field's main value. */
  readonly primary?: boolean
  /** Stored by the server. The others accompany the stored ones: the records behind ids, a count. */
  readonly createColumnInDatabase: boolean
}

/**
 * The shape that `satisfies` checks each entry of `rows` against. It checks without widening, so
 * the literal ids, names and keys survive for the types derived further down. An optional member
 * left out of a row is either filled in by `complete` or stays absent.
 */
interface Row {
  /**
   * Must be unique: it is the key of `elementcategoriesById`, where a second row with the same id
   * would replace the first.
   */
  readonly id: number
  readonly shortId: string
  readonly uuid: string
  /**
   * Enters `FieldTypeName` as a literal and, in capitals, both translation keys. Renaming a type
   * therefore changes its keys as well.
   */
  readonly name: string
  /**
   * Independent of `name`: Categories has 'Labels' here and Persons has 'Members'.
   */
  readonly displayName: string
  /** Where a filter term on such a field carries its values; the first is the place of a single one. */
  readonly filterKeys: readonly string[]
  /**
   * `complete` has no default for this. Date leaves it out and stays undefined, while Checkbox
   * says false outright.
   */
  readonly searchable?: boolean
  /**
   * For a type that is not static this must be one of its value keys, though not necessarily the
   * primary one: Subentries sorts by `path`, while its primary value is `references`.
   */
  readonly sortKey: string
  /** The values are the entry's own record fields, named by `sortKey`. */
  readonly isStatic?: boolean
  /** A list holds at most one field of such a type. */
  readonly singleton?: boolean
  /**
   * Left out, it means true, as do the three flags below. False makes every field of the type
   * read-only in `isEntryValueReadOnlyForElementcategory`.
   */
  readonly canSet?: boolean
  /**
   * The flags are independent of each other: Date refuses adding and removing but can still be set
   * and replaced, and Files can only be set.
   */
  readonly canAdd?: boolean
  readonly canRemove?: boolean
  readonly canReplace?: boolean
  /**
   * A CSS length; '150px' where a row gives none.
   */
  readonly width?: string
  /**
   * Left out, it becomes null. Checkbox gives the same '75px' here as for `width`.
   */
  readonly maxWidth?: string
  readonly isWidthFixed?: boolean
  /**
   * The keys become part of entry value names through `KeysOf`. A type that is not static needs
   * exactly one primary value among them; a static one defines none.
   */
  readonly businessDataDefinition?: Readonly<Record<string, ValueDefinition>>
  /**
   * Each key here must also be defined above, but not the other way round: `references_count` of
   * References is defined and has no default.
   */
  readonly businessDataDefaults?: Readonly<Record<string, unknown>>
  /**
   * Stricter than the values above: definition and defaults must list the same keys in the same
   * order.
   */
  readonly elementDataDefinition?: Readonly<Record<string, { readonly type: ValueKind }>>
  readonly elementDataDefaults?: Readonly<Record<string, unknown>>
  /**
   * Only Subentries and Dependencies carry this and the three members below. `complete` adds no
   * default, so on the other types the keys are absent rather than null.
   */
  readonly placeholderSchema?: null
  readonly created_at?: string
  readonly updated_at?: string
  readonly deprecated_at?: null
}

/**
 * Spread into the one main value of a type. A second use within the same row would break the rule
 * of a single primary value.
 */
const isMain = { primary: true, createColumnInDatabase: true } as const
const isStored = { primary: false, createColumnInDatabase: true } as const
/**
 * For values that come along with a stored one, such as `categories_sort` beside `categories`.
 * They get no column of their own.
 */
const isCompanion = { primary: false, createColumnInDatabase: false } as const

/**
 * Needed because `complete` sets all four to true. The row is spread after those defaults, so
 * these win. Formula uses it as well as the entry's own dates and people.
 */
const changesInNoWay = { canSet: false, canAdd: false, canRemove: false, canReplace: false } as const
/**
 * Shared by Date and the three entry dates. Without `as const` the members would widen to string,
 * and `FilterKey` would then accept any string.
 */
const dateFilterKeys = ['dateType', 'dateFrom', 'dateTo'] as const
/**
 * Brings no value definitions: `complete` puts an empty object there, and `ValueKey` is never for
 * these types. Each row adds its own `sortKey`, which names the entry's record field.
 */
const isEntryDate = {
  filterKeys: dateFilterKeys,
  searchable: true,
  isStatic: true,
  singleton: true,
  ...changesInNoWay,
} as const
/**
 * Like the entry dates it has no value keys, yet it does have one setting, `listUsers`, which
 * starts as null.
 */
const isEntryPerson = {
  filterKeys: ['filterPersons'],
  searchable: true,
  isStatic: true,
  singleton: true,
  ...changesInNoWay,
  elementDataDefinition: { listUsers: { type: 'array' } },
  elementDataDefaults: { listUsers: null },
} as const

/** What differs between the types. `complete` adds the rest. */
const rows = [
  {
    id: 1,
    shortId: 'ryM5NFNEjx',
    uuid: '006a1742-82b6-4b03-a2d1-aed093980827',
    name: 'Textfield',
    displayName: 'Text',
    filterKeys: ['text'],
    searchable: true,
    sortKey: 'text',
    businessDataDefinition: {
      text: { type: 'text', ...isMain },
      searchText: { type: 'text', ...isStored },
      textType: { type: 'text', ...isStored },
    },
    businessDataDefaults: { text: '', searchText: '', textType: 'plain' },
    elementDataDefinition: { placeholder: { type: 'text' } },
    elementDataDefaults: { placeholder: '' },
  },
  {
    id: 2,
    shortId: 'rkmcNYVVse',
    uuid: 'cb33563c-d22e-40c2-803d-ea5295651235',
    name: 'Number',
    displayName: 'Number',
    filterKeys: ['numberFrom', 'numberTo'],
    searchable: true,
    sortKey: 'number',
    maxWidth: '300px',
    businessDataDefinition: {
      number: { type: 'float', ...isMain },
      numberText: { type: 'text', ...isCompanion },
    },
    businessDataDefaults: { number: null, numberText: null },
    elementDataDefinition: { format: { type: 'json' }, currencyFormat: { type: 'json' } },
    elementDataDefaults: { format: { name: 'decimal' }, currencyFormat: null },
  },
  {
    id: 3,
    shortId: 'rJE5VF4Njx',
    uuid: '90e524fa-db7c-4a52-ac34-85fb1dfa1bcd',
    name: 'Link',
    displayName: 'Link',
    filterKeys: ['link'],
    searchable: true,
    sortKey: 'link',
    businessDataDefinition: { link: { type: 'text', ...isMain } },
    businessDataDefaults: { link: '' },
    elementDataDefinition: { placeholder: { type: 'text' } },
    elementDataDefaults: { placeholder: '' },
  },
  {
    id: 4,
    shortId: 'SJr94FEEjg',
    uuid: '7ef3dc07-a859-4171-9aa7-3d6f506e7c61',
    name: 'Date',
    displayName: 'Date',
    filterKeys: dateFilterKeys,
    sortKey: 'date',
    canAdd: false,
    canRemove: false,
    isWidthFixed: true,
    businessDataDefinition: {
      date: { type: 'datetime', ...isMain },
      endDate: { type: 'datetime', createColumnInDatabase: true },
      hasTime: { type: 'boolean', createColumnInDatabase: true },
      duration: { type: 'string', createColumnInDatabase: true },
    },
    businessDataDefaults: { date: null, endDate: null, hasTime: false, duration: null },
    elementDataDefinition: { highlightOverdue: { type: 'boolean' } },
    elementDataDefaults: { highlightOverdue: true },
  },
  {
    id: 5,
    shortId: 'SyI94FNNsg',
    uuid: '7e4bd097-6eca-46a6-b3e1-11095d011044',
    name: 'Checkbox',
    displayName: 'Checkbox',
    filterKeys: ['checked'],
    searchable: false,
    sortKey: 'checked',
    canAdd: false,
    canRemove: false,
    width: '75px',
    maxWidth: '75px',
    isWidthFixed: true,
    businessDataDefinition: { checked: { type: 'boolean', ...isMain } },
    businessDataDefaults: { checked: false },
  },
  {
    id: 6,
    shortId: 'HJD9EF44jg',
    uuid: '2ba9329b-b749-4d73-953a-31b2bb647ca4',
    name: 'Categories',
    displayName: 'Labels',
    filterKeys: ['filterCategories'],
    searchable: true,
    sortKey: 'categories',
    businessDataDefinition: {
      categories: { type: 'array', arrayType: 'integer', ...isMain },
      categories_sort: { type: 'array', arrayType: 'json', ...isCompanion },
    },
    businessDataDefaults: { categories: [], categories_sort: [] },
    elementDataDefinition: {
      predefinedCategories: { type: 'json' },
      multiple: { type: 'boolean' },
      allowInlineCreation: { type: 'boolean' },
    },
    elementDataDefaults: { predefinedCategories: [], multiple: true, allowInlineCreation: true },
  },
  {
    id: 7,
    shortId: 'BkuqVYNEil',
    uuid: 'fdb48cae-a593-410e-b883-1a39573d9dfd',
    name: 'Formula',
    displayName: 'Formula',
    filterKeys: ['numberFrom', 'numberTo'],
    searchable: true,
    sortKey: 'value',
    ...changesInNoWay,
    businessDataDefinition: {
      value: { type: 'float', ...isMain },
      valueErrorMessage: { type: 'text', ...isStored },
    },
    businessDataDefaults: { value: null, valueErrorMessage: '' },
    elementDataDefinition: { formulaWithIds: { type: 'text' } },
    elementDataDefaults: { formulaWithIds: '' },
  },
  {
    id: 8,
    shortId: 'HyKcVtEVol',
    uuid: '0f5eca57-5126-42be-9256-8514f2a760ad',
    name: 'Created_at',
    displayName: 'Created',
    sortKey: 'created_at',
    ...isEntryDate,
  },
  {
    id: 9,
    shortId: 'SJqqNKE4oe',
    uuid: 'a6cd5763-cdcc-4c50-a389-a0349bb08b0d',
    name: 'Updated_at',
    displayName: 'Last Updated',
    sortKey: 'updated_at',
    ...isEntryDate,
  },
  {
    id: 10,
    shortId: 'HJs94KVEse',
    uuid: 'a388e098-50bd-4c4e-a909-783cf64d772b',
    name: 'Deprecated_at',
    displayName: 'Deprecated',
    sortKey: 'deprecated_at',
    ...isEntryDate,
  },
  {
    id: 11,
    shortId: 'SknqEFV4sg',
    uuid: '4be69781-0cc2-4572-9677-3b887cb9fb0e',
    name: 'Created_by',
    displayName: 'Created By',
    sortKey: 'created_by',
    ...isEntryPerson,
  },
  {
    id: 12,
    shortId: 'SkaqVFNEix',
    uuid: 'ab2ae0b8-3738-4a73-8298-87b18060f59e',
    name: 'Updated_by',
    displayName: 'Last Updated By',
    sortKey: 'updated_by',
    ...isEntryPerson,
  },
  {
    id: 13,
    shortId: 'Sk0cEtVEjx',
    uuid: '475bba4d-303d-4f7d-92a0-4d93e47fa607',
    name: 'Deprecated_by',
    displayName: 'Deprecated By',
    sortKey: 'deprecated_by',
    ...isEntryPerson,
  },
  {
    id: 14,
    shortId: 'SyygqEYVVjl',
    uuid: '21ed9a26-c115-4af3-8e38-ec7b4b9b84b9',
    name: 'Persons',
    displayName: 'Members',
    filterKeys: ['filterPersons'],
    searchable: true,
    sortKey: 'persons',
    businessDataDefinition: {
      persons: { type: 'array', arrayType: 'integer', ...isMain },
      persons_sort: { type: 'array', arrayType: 'json', ...isCompanion },
    },
    businessDataDefaults: { persons: [], persons_sort: [] },
    elementDataDefinition: {
      multiple: { type: 'boolean' },
      listUsers: { type: 'array' },
      assignToEntryCreator: { type: 'boolean' },
    },
    elementDataDefaults: { multiple: true, listUsers: null, assignToEntryCreator: false },
  },
  {
    id: 15,
    shortId: 'Bkxl5NFNVox',
    uuid: '556bf584-e674-461d-998f-6a0b9f3de9f3',
    name: 'Files',
    displayName: 'Files',
    filterKeys: ['text'],
    searchable: true,
    sortKey: 'files',
    canAdd: false,
    canRemove: false,
    canReplace: false,
    businessDataDefinition: {
      files: { type: 'array', arrayType: 'integer', ...isMain },
      filesData: { type: 'array', arrayType: 'json', ...isCompanion },
    },
    businessDataDefaults: { files: [], filesData: [] },
  },
  {
    id: 16,
    shortId: 'Hy-l94K44ox',
    uuid: 'acf47763-2078-47e4-8efc-90a7f56db583',
    name: 'References',
    displayName: 'References',
    filterKeys: ['filterReferences'],
    searchable: true,
    sortKey: 'references',
    businessDataDefinition: {
      references: { type: 'array', arrayType: 'uuid', ...isMain },
      references_sort: { type: 'array', arrayType: 'json', ...isCompanion },
      references_count: { type: 'integer', ...isCompanion },
      references_parents: { type: 'array', arrayType: 'uuid', ...isCompanion },
      references_parents_sort: { type: 'array', arrayType: 'json', ...isCompanion },
    },
    businessDataDefaults: { references: [], references_sort: [], references_parents: [], references_parents_sort: [] },
    elementDataDefinition: {
      multiple: { type: 'boolean' },
      childListUUID: { type: 'text' },
      mirrorElementUUID: { type: 'text' },
      allowCreation: { type: 'boolean' },
      allowSearch: { type: 'boolean' },
    },
    elementDataDefaults: {
      multiple: true,
      childListUUID: null,
      mirrorElementUUID: null,
      allowCreation: true,
      allowSearch: true,
    },
  },
  {
    id: 17,
    shortId: 'SJGecEt4Vsl',
    uuid: '63c8f14f-c0f3-47df-a9ce-d3a6eed9b8c6',
    name: 'Hierarchy',
    displayName: 'Hierarchy',
    filterKeys: ['level'],
    searchable: true,
    sortKey: 'value',
    businessDataDefinition: { value: { type: 'text', ...isMain } },
    businessDataDefaults: { value: '' },
    elementDataDefinition: { mindmapData: { type: 'json' } },
    elementDataDefaults: { mindmapData: null },
  },
  {
    id: 18,
    shortId: 'nnhJzwfSS',
    uuid: '05b6cc26-1005-4b1c-8dbf-9ca82c528603',
    name: 'Subentries',
    displayName: 'Subitems',
    filterKeys: ['lower', 'upper', 'ancestorUuid', 'includeAncestor', 'path', 'connected'],
    searchable: true,
    sortKey: 'path',
    singleton: true,
    canAdd: false,
    canRemove: false,
    canReplace: false,
    businessDataDefinition: {
      references: { type: 'array', arrayType: 'uuid', ...isMain },
      references_sort: { type: 'array', arrayType: 'json', ...isCompanion },
      parents: { type: 'array', arrayType: 'uuid', ...isStored },
      path: { type: 'ltree', ...isStored },
      sortOrder: { type: 'float', ...isStored },
      connected: { type: 'boolean', ...isStored },
    },
    businessDataDefaults: {
      references: [],
      references_sort: [],
      parents: [],
      path: null,
      sortOrder: null,
      connected: false,
    },
    elementDataDefinition: { showPath: { type: 'boolean' }, allowSearch: { type: 'boolean' } },
    elementDataDefaults: { showPath: false, allowSearch: true },
    placeholderSchema: null,
    created_at: '2019-05-24T08:22:25.000Z',
    updated_at: '2019-05-24T08:22:25.000Z',
    deprecated_at: null,
  },
  {
    id: 19,
    shortId: 'iUKBfntvM',
    uuid: '258d5c5e-2a7f-4fea-8a3c-fb5679d4b381',
    name: 'Dependencies',
    displayName: 'Dependencies',
    filterKeys: ['filterReferences'],
    searchable: true,
    sortKey: 'references',
    singleton: true,
    businessDataDefinition: {
      references: { type: 'array', arrayType: 'uuid', ...isMain },
      references_sort: { type: 'array', arrayType: 'json', ...isCompanion },
      tags: { type: 'json', ...isStored },
      milestone: { type: 'boolean', ...isStored },
    },
    businessDataDefaults: { references: [], references_sort: [], tags: {}, milestone: false },
    placeholderSchema: null,
    created_at: '2019-10-14T19:05:50.000Z',
    updated_at: '2019-10-14T19:05:50.000Z',
    deprecated_at: null,
  },
] as const satisfies readonly Row[]

/**
 * A union of the literal row types, from which `Extract` picks one by its name. A new row extends
 * every type built on it, without further edits.
 */
type Rows = (typeof rows)[number]
export type FieldTypeName = Rows['name']
/** The `elementcategory` of a field: `FieldTypeId<'Date'>` is 4. */
export type FieldTypeId<Name extends FieldTypeName = FieldTypeName> = Extract<Rows, { name: Name }>['id']
/**
 * For one type the keys of its row, so `FilterKey<'Number'>` is 'numberFrom' or 'numberTo'.
 * Without an argument it is the union over all types.
 */
export type FilterKey<Name extends FieldTypeName = FieldTypeName> = Extract<Rows, { name: Name }>['filterKeys'][number]

/**
 * Works through a union row by row. A plain `keyof` on the union of definitions would leave only
 * the keys that all of them share. Rows without a definition, such as Created_at, add never and so
 * vanish from the result.
 */
type KeysOf<Type> = Type extends { businessDataDefinition: infer Definition } ? keyof Definition & string : never
/** What stands behind a field's uuid in the name of an entry value: `ValueKey<'Link'>` is 'link'. */
export type ValueKey<Name extends FieldTypeName = FieldTypeName> = KeysOf<Extract<Rows, { name: Name }>>
/** The name under which an entry holds a value: the field's uuid, an underscore, a value key. */
export type EntryValueKey<Name extends FieldTypeName = FieldTypeName> = `${string}_${ValueKey<Name>}`

/**
 * A row after `complete` has filled its gaps. `Required` makes mandatory whatever has a default
 * there; the six omitted members are declared anew below, because they have none or, like
 * `maxWidth`, may be null. An optional member added to `Row` becomes mandatory here, so it needs a
 * default in `complete` or a place among the omitted.
 */
export interface Elementcategory
  extends Required<
    Omit<Row, 'searchable' | 'maxWidth' | 'placeholderSchema' | 'created_at' | 'updated_at' | 'deprecated_at'>
  > {
  /**
   * Narrower than the plain number in `Row`: only ids that occur in `rows`.
   */
  readonly id: FieldTypeId
  readonly name: FieldTypeName
  /**
   * Created_at gives 'ELEMENTCATEGORIES.CREATED_AT'; the underscore stays.
   */
  readonly translateId: `ELEMENTCATEGORIES.${Uppercase<FieldTypeName>}`
  readonly explanationTranslateId: `ELEMENTCATEGORIES_EXPLANATIONS.${Uppercase<FieldTypeName>}`
  /**
   * This and the next three are the same for every type. `Row` does not know them, so no row can
   * differ.
   */
  readonly group: 'Control'
  readonly container: false
  readonly listable: true
  readonly filterable: true
  readonly filterKeys: readonly FilterKey[]
  readonly searchable?: boolean
  /**
   * Not part of `Row` either: '75px' for all types, which is also the full width of a Checkbox.
   */
  readonly minWidth: string
  /** null: as wide as wanted. */
  readonly maxWidth: string | null
  readonly placeholderSchema?: null
  readonly created_at?: string
  readonly updated_at?: string
  readonly deprecated_at?: null
}

/**
 * `toUpperCase` returns a plain string, so the assertion is what carries the literal type over to
 * the translation keys.
 */
const textKeyOf = ({ name }: Rows) => name.toUpperCase() as Uppercase<FieldTypeName>
/**
 * The order matters: the row is spread last and overrides the defaults. For Checkbox, `width` goes
 * from '150px' to '75px' and `maxWidth` from null to '75px', while `canSet` stays true. A member
 * given as undefined would override its default too, so leave it out instead. The copy is shallow:
 * definitions and defaults remain the very objects of the row.
 */
const complete = (row: Rows): Elementcategory => ({
  translateId: `ELEMENTCATEGORIES.${textKeyOf(row)}`,
  explanationTranslateId: `ELEMENTCATEGORIES_EXPLANATIONS.${textKeyOf(row)}`,
  group: 'Control',
  container: false,
  listable: true,
  filterable: true,
  isStatic: false,
  singleton: false,
  canSet: true,
  canAdd: true,
  canRemove: true,
  canReplace: true,
  minWidth: '75px',
  width: '150px',
  maxWidth: null,
  isWidthFixed: false,
  businessDataDefinition: {},
  businessDataDefaults: {},
  elementDataDefinition: {},
  elementDataDefaults: {},
  ...row,
})

/** All types, by their `id`. A field's data starts as a copy of the defaults, never as the defaults themselves. */
export const TavrikElementcategories: readonly Elementcategory[] = rows.map(complete)

/**
 * Object keys are strings, but a lookup by number finds them: 4 leads to Date. The assertion
 * promises an entry for each known id only; a number from elsewhere can still give undefined at
 * run time.
 */
export const elementcategoriesById = Object.fromEntries(
  TavrikElementcategories.map(type => [type.id, type]),
) as Readonly<Record<FieldTypeId, Elementcategory>>

/**
 * Holds the same objects as the list, so a type found by name is identical to the one found by id.
 * Names are case-sensitive.
 */
export const elementcategoriesByName = Object.fromEntries(
  TavrikElementcategories.map(type => [type.name, type]),
) as Readonly<Record<FieldTypeName, Elementcategory>>

/** For tables by type that have nothing of who made, changed or archived an entry, and when. */
export const noStaticFields = {
  Created_at: null,
  Updated_at: null,
  Deprecated_at: null,
  Created_by: null,
  Updated_by: null,
  Deprecated_by: null,
} as const
