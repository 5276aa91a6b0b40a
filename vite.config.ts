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
    refuseStaticBlocks(),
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

/** Fails the build when our code or a library uses the one piece of ES2022 that the oldest browsers can't parse. */
function refuseStaticBlocks(): Plugin {
  return {
    name: "refuse-static-blocks",
    generateBundle(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type === "chunk" && /[;{}]\s*static\s*\{/.test(file.code))
          this.error(`${file.fileName} has a class static block, which Safari 15 can't run.`);
      }
    },
  };
}
