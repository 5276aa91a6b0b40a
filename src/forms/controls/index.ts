/** Everything that the pages of a template can hold. */
import "../../ui/fields/views";
import "./boxes/boxViews";
import "./buttons/buttonViews";
import "./media/drawing/drawingViews";
import "./media/imageFieldViews";
import "./media/photoViews";
import "./media/video/videoViews";
import "./measurements/measurementViews";
import "./pages/PageView";
import "./rows/DynamicPagesView";
import "./rows/DynamicPanelView";
import "./static/staticViews";
import "./tables/flex/FlexTableView";
import "./tables/TableView";
