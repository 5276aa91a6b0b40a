// The settings of this installation. What is left out is made from the page's own address, or not offered.
//   apiUrl             the REST server, for example "https://api.vexo.example/"
//   originUrl          the application's own address
//   krylUrl            the server of the Kryl module
//   productDomain      the domain under which all of these are served
//   supportUrl         the support site
//   helpDeskUrl        the help desk's sign-on address
//   makerName          who makes the application, for the box "About"
//   makerNotice        the maker's line in that box
//   termsUrl           the terms and conditions
//   supportEmail       where users may write to
//   microsoftClientId  the application's id at the Microsoft identity platform
//   mapHost            the map service, for example "https://maps.example"; name it in MAP_HOSTS, too
//   chinaMapHost       the same for users in China
// Everybody can read this file: no password and no key belongs here.
globalThis.vexoSettings = {};
