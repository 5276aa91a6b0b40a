import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { VitePWA } from "vite-plugin-pwa";
import { compressAssets } from "./scripts/compressAssets.ts";
import { iconFont } from "./scripts/iconFont.ts";
import { standIns } from "./scripts/standIns.ts";
import { contentSecurityPolicy } from "./server/http/contentSecurityPolicy.ts";

const api = `http://localhost:${process.env.API_PORT || 4101}`;
const IMAGES = "resources/images";

export default defineConfig({
  plugins: [
    react(),
    keepCompiledCode(),
    declarePolicy(),
    refuseNewSyntax(),
    iconFont(),
    standIns(),
    compressAssets(),
    VitePWA({
      strategies: "injectManifest",
      srcDir: "src",
      filename: "offlineWorker.ts",
      injectRegister: false, // the application registers it, without a script in the page
      manifest: {
        name: "Vexo",
        short_name: "Vexo",
        description: "Structured documents, filled in anywhere",
        display: "standalone",
        start_url: "/",
        background_color: "#ffffff",
        theme_color: "#ffffff",
        icons: [
          { src: `${IMAGES}/icon-192.png`, sizes: "192x192", type: "image/png" },
          { src: `${IMAGES}/icon-512.png`, sizes: "512x512", type: "image/png" },
          {
            src: `${IMAGES}/icon-maskable-512.png`,
            sizes: "512x512",
            type: "image/png",
            purpose: "maskable",
          },
        ],
      },
      injectManifest: {
        rollupFormat: "iife",
        globPatterns: ["**/*.{html,js,css,json,woff2,svg,png,jpg,webp,wasm}"],
        // 3D models, maps and reports come from a server, so that nobody needs their viewers without one.
        globIgnores: ["settings.js", "assets/model-viewer-*.js", "resources/libs/**"],
        maximumFileSizeToCacheInBytes: 20_000_000,
        buildPlugins: { vite: [refuseNewSyntax()] },
      },
    }),
  ],
  build: {
    // The oldest browsers have all of ES2022 but static blocks. Named as targets, they would have every #private
    // member turned into a WeakMap, which makes records and fields half as fast.
    target: "es2022",
    cssTarget: ["chrome92", "edge92", "firefox90", "safari15.4"],
    chunkSizeWarningLimit: 1500,
  },
  server: { proxy: { "/api": { target: api, ws: true } } },
});

/** Chromium keeps a module's compiled code for the next start only when the page preloads the module as a script. */
function keepCompiledCode(): Plugin {
  return {
    name: "keep-compiled-code",
    apply: "build",
    transformIndexHtml(_html, { chunk }) {
      if (!chunk) return [];
      const attrs = { rel: "preload", as: "script", crossorigin: true, href: `/${chunk.fileName}` };
      return [{ tag: "link", attrs, injectTo: "head-prepend" }];
    },
  };
}

/** Wherever the built page is served, it brings its security policy along. */
function declarePolicy(): Plugin {
  const attrs = { "http-equiv": "Content-Security-Policy", content: contentSecurityPolicy() };
  return {
    name: "declare-policy",
    apply: "build",
    transformIndexHtml: () => [{ tag: "meta", attrs, injectTo: "head-prepend" }],
  };
}

/** What the oldest browsers can't parse of the syntax that the build leaves as it is. One such place, and nothing starts. */
const TOO_NEW = { "a class static block": /[;{}]\s*static\s*\{/, "a lookbehind in a pattern": /\(\?<[=!]/ };

/** Fails the build when our code or a library uses what Safari 15 can't parse. Comments are gone by then. */
function refuseNewSyntax(): Plugin {
  return {
    name: "refuse-new-syntax",
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        for (const [name, syntax] of Object.entries(TOO_NEW)) {
          if (file.type === "chunk" && syntax.test(file.code))
            this.error(`${file.fileName} has ${name}, which Safari 15 can't parse.`);
        }
      }
    },
  };
}
