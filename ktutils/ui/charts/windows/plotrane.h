/*
 * Adapts the chart engine to callers that use lower-case method names, and wraps an engine widget
 * in a frame window. The adapter's inline methods hand their arguments straight to the inherited
 * engine methods. It adds no fields, so calls in either spelling act on the same widget and may be
 * mixed. A few methods do more than rename: they fix an argument that the engine method leaves
 * open. The frame template does not depend on the adapter; the two aliases at the end pair it with
 * the plain engine widget and with the adapter.
 */
#pragma once

// The chart engine under its older lower-case names, and the windows that hold nothing but an engine widget.

#include "ui/charts/engine/vzlibrary.h"
#include "ui/charts/windows/vzframe.h"

class PlotraneW : public vzPlotraneW {
public:
    // The order is left, right, bottom, top, not that of a rectangle's corners. All four are ints,
    // so the compiler does not notice a swap.
    void setborders(int left, int right, int bottom, int top) { SetBorders(left, right, bottom, top); }
    void opengraph(int options) { OpenGraph(options); }
    // Goes to CloseGraph, as the counterpart of opengraph; it has nothing to do with the end of an
    // iteration.
    void end() { CloseGraph(); }
    void clear() { Clear(); }
    void setdefaultcursor(int n) { SetDefaultCursor(n); }

    // A pointer to float does not convert to a pointer to double, so each mix of the two has its
    // own overload, chosen by the caller's array types. No array is copied here.
    void autoxy(const float* x, const float* y, int n) { AutoXY(x, y, n); }
    void autoxy(const double* x, const double* y, int n) { AutoXY(x, y, n); }
    void autoxy(const float* x, const double* y, int n) { AutoXY(x, y, n); }
    void autoxy(const double* x, const float* y, int n) { AutoXY(x, y, n); }
    void autoy(const float* y, int n) { AutoY(y, n); }
    void autoy(const double* y, int n) { AutoY(y, n); }
    void autop(const float* angle, const float* radius, int mode, int n) { AutoP(angle, radius, mode, n); }
    // The pointers carry no element type, so the two flags must tell DoAuto which array holds
    // doubles. The compiler cannot catch a wrong flag.
    void vzauto(const void* x, const void* y, int n, int hasX, int xIsDouble, int yIsDouble) {
        DoAuto(x, y, n, hasX, xIsDouble, yIsDouble);
    }
    void xaxislock(int lock) { XAxisLock(lock); }
    void yaxislock(int lock) { YAxisLock(lock); }

    void xaxis(double min, double max, double step, const char* text, int options, int n) {
        SetXAxis(min, max, step, text, options, n);
    }
    void yaxis(double min, double max, double step, const char* text, int options, int n) {
        SetYAxis(min, max, step, text, options, n);
    }
    // Takes one radius where xaxis and yaxis take a minimum and a maximum, so the step is the
    // second argument here, not the third.
    void paxis(double radius, double step, const char* text, int options, int n) {
        SetPAxis(radius, step, text, options, n);
    }
    void labelaxis(int axis, const char* text) { SetAxisLabel(axis, text); }
    void title(int line, int justification, const char* text) { SetGraphTitle(line, justification, text); }

    void moveto3d(int x, int y, int z) { MoveTo3D(x, y, z); }
    void lineto3d(int x, int y, int z) { LineTo3D(x, y, z); }
    /// Never clips to the box.
    void movedraw3d(float x, float y, float z, int n, int mode) { MoveDraw3D(x, y, z, n, mode, false); }
    void viewpoint3d(float thetaX, float thetaY, float thetaZ) { ViewPoint3D(thetaX, thetaY, thetaZ); }
    void axisintersect3d(float x, float y, float z) { AxisIntersect3D(x, y, z); }
    void setaxisplane(int axis, int plane) { SetAxisPlane(axis, plane); }
    void boxsize3d(float x, float y, float z) { BoxSize3D(x, y, z); }
    // The range and step are floats here but doubles in xaxis, so double arguments lose digits:
    // 16777217 arrives as 16777216.
    void xaxis3d(float min, float max, float step, const char* text, int options, int n) {
        XAxis3D(min, max, step, text, options, n);
    }
    void yaxis3d(float min, float max, float step, const char* text, int options, int n) {
        YAxis3D(min, max, step, text, options, n);
    }
    void zaxis3d(float min, float max, float step, const char* text, int options, int n) {
        ZAxis3D(min, max, step, text, options, n);
    }

    // Takes the colour as an int, whereas setpenstyleA takes a vzColour; the other arguments are
    // the same.
    void setpenstyle(unsigned pen, int colour, int style, int width) { SetPenStyle(pen, colour, style, width); }
    void setpenstyleA(unsigned pen, vzColour colour, int style, int width) { SetPenStyleA(pen, colour, style, width); }
    void setfillstyleA(vzColour colour, int style, int brush) { SetFillStyleA(colour, style, brush); }
    void selectfill(int brush) { SelectFill(brush); }
    void selectpen(int pen) { SelectPen(pen); }
    void setLogicalFunction(int function) { SetLogicalFunction(function); }

    /// Keeps the text flags.
    void settextstyle(int font, float angleDegrees, float size) { SetTextStyle(font, angleDegrees, size, -1); }
    void settextstyle() { SetTextStyle(); }
    void textalign(int h, int v) { TextAlign(h, v); }
    void outtextxy(int x, int y, const char* text) { OutTextXY(x, y, text); }
    void texttextxy(int column, int row, const char* text) { TextTextXY(column, row, text); }
    void outtext(const char* text) { OutText(text); }

    void movetow(int x, int y) { MoveToW(x, y); }
    void linetow(int x, int y) { LineToW(x, y); }
    void moverelw(int dx, int dy) { MoveRelW(dx, dy); }
    void linerelw(int dx, int dy) { LineRelW(dx, dy); }
    // Passes a fixed 1; for any other value call PutPixelW itself.
    void putpixelw() { PutPixelW(1); }
    void rectanglew(int x0, int y0, int x1, int y1) { RectangleW(x0, y0, x1, y1); }
    void fillrectangle(int x0, int y0, int x1, int y1) { FillRectangleW(x0, y0, x1, y1); }
    void polylinew(int count, const int* xy) { PolylineW(count, xy); }
    void polygonw(int count, const int* xy) { PolygonW(count, xy); }
    void marker(int shape, int x, int y) { SetMarker(shape, x, y); }

    // The results come back through ix and iy. This overload takes a point and needs a widget that
    // may change; the one below takes no point and works on a const widget.
    void getxy(double x, double y, int& ix, int& iy, int n) { GetXY(x, y, ix, iy, n); }
    void getxy(int& ix, int& iy, int n) const { GetXY(ix, iy, n); }
    int calcix(double x, int n) const { return CalcIX(x, n); }
    int calciy(double y, int n) const { return CalcIY(y, n); }
    int calciz(double z, int n) const { return CalcIZ(z, n); }
    // The point types keep the directions apart: doubles go to the device, ints come back. The int
    // point has no fraction, so tousr(todev(p, n), n) need not give p again.
    PointT<int> todev(const PointT<double>& p, int n) { return ToDevice(p, n); }
    PointT<double> tousr(const PointT<int>& pixel, int n) { return ToUser(pixel, n); }

    void move(double x, double y, int n) { Move(x, y, n); }
    void draw(double x, double y, int n) { Draw(x, y, n); }
    void drawarc(double cx, double cy, double rx, double ry, double a0, double a1, int n) {
        DrawArc(cx, cy, rx, ry, a0, a1, n);
    }
    void userline(double x0, double y0, double x1, double y1, int n) { UserLine(x0, y0, x1, y1, n); }
    void userline(const PointT<double>& a, const PointT<double>& b, int n) { UserLine(a, b, n); }
    void userrectangle(double x0, double y0, double x1, double y1, int n) { UserRectangle(x0, y0, x1, y1, n); }
    void userrectangle(const RectT<double>& r, int n) { UserRectangle(r, n); }
    void userpolyline(int count, const PointT<double>* points, int n) { UserPolyline(count, points, n); }
    void userpolygon(int count, const PointT<double>* points, int n) { UserPolygon(count, points, n); }
    void usertextxy(double x, double y, const char* text, int n) { UserTextXY(x, y, text, n); }

    // z is a table of pointers to float, not one flat block. An array declared as float[10][20]
    // does not convert to it; the caller has to build the table of pointers first.
    void contour(float** z, float* x, float* y, int i0, int i1, int j0, int j1, double interval) {
        Contour(z, x, y, i0, i1, j0, j1, interval);
    }
    /// Always draws the cells between the nodes.
    void colourmap(float** z, float* x, float* y, int i0, int i1, int j0, int j1, int levels) {
        ColourMap(z, x, y, i0, i1, j0, j1, levels, false);
    }
};

// The base class depends on Widget, so code added to this template must reach inherited members
// through this-> or a qualified name.
template <class Widget>
class vzEngineFrame : public vzWidgetFrame<Widget> {
public:
    /// A size of 0 is the default one.
    vzEngineFrame(wxWindow* parent, const char* title, int width = 0, int height = 0)
        : vzWidgetFrame<Widget>(parent, title, width, height) {}

    // Static, and the same global call whatever Widget is: vzPlotrane::CloseDown() and
    // Plotrane::closedown() do the same.
    static void CloseDown() { vzCloseDown(); }
    static void closedown() { vzCloseDown(); }
};

using vzPlotrane = vzEngineFrame<vzPlotraneW>;
using Plotrane = vzEngineFrame<PlotraneW>;
