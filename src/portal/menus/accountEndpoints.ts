/*
 * Supplies the table of raw endpoints that the tools menu loads on demand and hands to the raw
 * settings window. The objects above the table are samples, and each is wrapped in a one-element
 * array in its row. Rows whose path has an {id} segment also carry an idProperty; the others leave
 * it out.
 */
import type { RawEndpoint } from "../../data/tenants/RawEndpoint";

/**
 * The row's tip tells users to set syncInject to true for sharing. The sample has false, so a
 * filter copied from it unchanged does not ask for that.
 */
const navigationFilter = {
  index: 0,
  icon: "f49e",
  name: "My Filter",
  templateIds: ["..."],
  tag: ["..."],
  ntag: [],
  sync: [],
  userIds: [],
  userRoleIds: ["..."],
  syncInject: false,
};

/**
 * Names have to agree inside this sample: the first three columns take their dataIndex from the
 * aliases field1 to field3 in tqlQuery. Rename an alias and its column together.
 */
const dataView = {
  name: "My View",
  query: "parentIds = @id AND templateId = ...",
  tqlQuery:
    "SELECT source.a AS field1, source.b AS field2, source.c AS field3, source.d AS field4 " +
    "FROM [templateId] AS source WHERE COUNT(@@forms) = 0 OR source._id IN @@forms",
  isGlobal: false,
  isSelection: true,
  templateIds: [],
  projection: {
    format: "nested",
    includeForms: false,
    templateProjections: [{ templateId: "...", keys: { Field1: "a", "Items.Field2": "b.c" } }],
    formTags: null,
  },
  gridView: {
    canOpenForm: false,
    showTags: false,
    columns: [
      { dataIndex: "field1", text: "Column A" },
      {
        dataIndex: "field2",
        text: "List Column B",
        filter: { type: "list", list: { type: "default", id: "countries" } },
      },
      {
        dataIndex: "field3",
        text: "List Column C",
        filter: { type: "list", list: { type: "user", id: "some list id", valueField: "v (default is t)" } },
      },
      { dataIndex: "items.field4", text: "Column D", inline: true },
    ],
  },
};

/**
 * The string is joined from two literals, so the semicolon that ends the first one is what
 * separates Uid from Pwd. With Encrypt=yes and TrustServerCertificate=no, the driver checks the
 * server's certificate.
 */
const databaseExport = {
  templateIds: ["..."],
  connectionString:
    "Driver={ODBC Driver 17 for SQL Server};Server=tcp:sql.example.com,1433;Database=MyDatabase;Uid=MyUser;" +
    "Pwd=...;Encrypt=yes;TrustServerCertificate=no;Connection Timeout=30;",
};

/**
 * On import, sourceKey is the outside name and targetKey the form's field: FactoryName goes into
 * a.
 */
const importMapping = {
  name: "My Import Mapping",
  templateId: "...",
  sharedToPartners: false,
  hidden: true,
  action: 1,
  skipAfterUserEdit: false,
  skipCalculations: true,
  defaultTags: [],
  defaultDataSetKey: "Key",
  defaultDataSetName: "DataSetName",
  syncMatchKeys: [],
  authorizations: [],
  defaultMap: false,
  sourceProvider: "custom",
  sourceEntity: "none",
  map: [
    {
      sourceKey: "FactoryName",
      targetKey: "a",
      targets: [],
      constraint: 1,
      sort: 0,
      abandon: false,
      skipIfNotEmpty: false,
    },
  ],
};

/**
 * The direction is the reverse of the import sample's: here a is the source and FactoryName the
 * target.
 */
const exportMapping = {
  name: "My Export Mapping",
  templateId: "...",
  map: [{ sourceKey: "a", targetKey: "FactoryName" }],
  xmlSchemasEncoded: ["Base64 encoded file"],
};

/** The raw settings of the company's account. */
export const accountEndpoints: readonly RawEndpoint[] = [
  { name: "Account Settings", tip: "General settings for this account.", path: "tenant/settings" },
  {
    name: "Navigation Filters",
    tip: "Account-wide navigation filters. Set syncInject: true to share the filter with partners who use the same templates.",
    path: "navigation/filter/{id}",
    idProperty: "filterId",
    sample: [navigationFilter],
  },
  {
    name: "Data Views",
    tip: "Custom views for data aggregation.",
    path: "dataviews/{id}",
    idProperty: "dataViewId",
    sample: [dataView],
  },
  {
    name: "Database Exports",
    tip: "Export pipeline to SQL and other databases.",
    path: "account/odbcexports",
    sample: [databaseExport],
  },
  {
    name: "Import Mappings",
    tip: "Define mappings for data imports.",
    path: "import/mappings/{id}",
    idProperty: "importId",
    sample: [importMapping],
  },
  {
    name: "Export Mappings",
    tip: "Define mappings for data exports.",
    path: "export/mappings/{id}",
    idProperty: "exportMappingId",
    sample: [exportMapping],
  },
];
