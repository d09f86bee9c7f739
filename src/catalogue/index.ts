export type { GalleryItem } from "./gallery/gallery_controller.ts";
export { genreRouteArgs, genreSelectionKey, openGenre } from "./genres/genre_arguments.ts";
export { HomeController } from "./home/home_controller.ts";
export { SectionsController, type SectionsState, type ShownPage } from "./sections/sections_controller.ts";
export { SectionsView } from "./sections/sections_view.tsx";
export { CatalogueSearchService, searchInSite } from "./service/catalogue_search_service.ts";
export { finishGuidedTour, startGuidedTour } from "./tour/guided_tour.tsx";
