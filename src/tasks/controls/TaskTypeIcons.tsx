import { Glyph } from "../../ui/Glyph";
import { storedIcon } from "../../ui/icons";

/**
 * The icons of task types by the keys that types store, in the picker's order. Where the icon font lacks one, the
 * comment names the glyph that stands in. The code points are texts, so that they stay out of the start's small font.
 */
export const TaskTypeIcons: Readonly<Record<string, string>> = {
  faRegularAddressCard: "f2bb",
  faRegularRotate: "f2f1",
  faRegularAward: "f559",
  faRegularBadgeCheck: "f0a3", // certificate
  faRegularBagShopping: "f290",
  faRegularBan: "f05e",
  faRegularBarsProcess: "f828", // bars-progress
  faRegularBoltIcon: "f0e7",
  faRegularBookOpen: "f518",
  faRegularBoxCheck: "f466", // box
  faRegularBoxesStacked: "f468",
  faRegularBullseyeArrow: "f140", // bullseye
  faRegularCalendarDay: "f783",
  faRegularCamera: "f030",
  faRegularCartFlatbedBoxes: "f474", // cart-flatbed
  faRegularChartLineUp: "f201", // chart-line
  faRegularChartPie: "f200",
  faRegularChartSimple: "e473",
  faRegularCircleDown: "f358",
  faRegularCircleExclamationCheck: "f058", // circle-check
  faRegularCircleLeft: "f359",
  faRegularCircleRight: "f35a",
  faRegularCircleUp: "f35b",
  faRegularCircleXMark: "f057",
  faRegularClock: "f017",
  faRegularCommentsDollar: "f653",
  faRegularConveyorBelt: "f482", // pallet
  faRegularCrosshairs: "f05b",
  faRegularCube: "f1b2",
  faRegularDroplet: "f043",
  faRegularEarthAmericas: "f57d",
  faRegularEmptySet: "2205",
  faRegularFileCertificate: "e4f0", // file-shield
  faRegularFileChartColumn: "f478", // file-waveform
  faRegularFileCircleCheck: "e5a0",
  faRegularFileContract: "f56c",
  faRegularFileInvoice: "f570",
  faRegularFileInvoiceDollar: "f571",
  faRegularFileMagnifyingGlass: "e522", // magnifying-glass-chart
  faRegularFilePen: "f31c",
  faRegularFingerPrint: "f577",
  faRegularFlagPennant: "f024", // flag
  faRegularFlask: "f0c3",
  faRegularGauge: "f624",
  faRegularHamburger: "f805", // burger
  faRegularHand: "f256",
  faRegularHeart: "f004",
  faRegularHexagonCheck: "f14a", // square-check
  faRegularHourglass: "f254",
  faRegularIcons: "f86d",
  faRegularIndustry: "f275",
  faRegularLandmark: "f66f",
  faRegularLaptop: "f109",
  faRegularLayerGroup: "f5fd",
  faRegularLeaf: "f06c",
  faRegularLocationDot: "f3c5",
  faRegularMagnifyingGlass: "f002",
  faRegularMagnifyingGlassDollar: "f688",
  faRegularMobile: "f3ce",
  faRegularMoneyBill: "f0d6",
  faRegularQrcode: "f029",
  faRegularRadar: "f7c0", // satellite-dish
  faRegularReceipt: "f543",
  faRegularRecycle: "f1b8",
  faRegularRocketLaunch: "f135", // rocket
  faRegularRoute: "f4d7",
  faRegularScissors: "f0c4",
  faRegularSeedling: "f4d8",
  faRegularShield: "f132",
  faRegularShieldExclamation: "f3ed", // shield-halved
  faRegularShip: "f21a",
  faRegularShirt: "f553",
  faRegularShop: "f54f",
  faRegularSignature: "f5b7",
  faRegularSnowflake: "f2dc",
  faRegularSparkles: "e2ca", // wand-magic-sparkles
  faRegularSpinner: "f110",
  faRegularStamp: "f5bf",
  faRegularStar: "f005",
  faRegularTag: "f02b",
  faRegularThumbsUp: "f164",
  faRegularTrash: "f1f8",
  faRegularTree: "f1bb",
  faRegularTrophy: "f091",
  faRegularTruckFast: "f48b",
  faRegularUserMagnifyingGlass: "f4fc", // user-check
  faRegularVest: "e085",
  faRegularVideo: "f03d",
  faRegularWarehouse: "f494",
  faSolidCircleCheck: "f058",
  faSolidCircleExclamation: "f06a",
};

/** Draws nothing for an unknown key. */
export function TaskTypeIcon({ icon = "" }: { icon?: string }) {
  const code = Object.hasOwn(TaskTypeIcons, icon) ? storedIcon(TaskTypeIcons[icon]) : undefined;
  return code ? <Glyph code={code} outlined={icon.startsWith("faRegular")} /> : null;
}
