import type { Route } from "../../navigation/index.ts";
import { SplashPage } from "../splash/splash_page.tsx";

/** Every named page. Only the splash page comes with the first load. */
export const routes: readonly Route[] = [
  { pattern: "/", transition: "fade", load: async () => SplashPage },
  {
    pattern: "/mainlayout",
    transition: "fade",
    load: async () => (await import("../main_layout/main_layout_page.tsx")).MainLayoutPage,
  },
];
